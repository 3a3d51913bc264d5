import { logFailure } from '../base/log-failure.ts'
import { LoginPage } from './LoginPage.tsx'

const words = new URLSearchParams(window.location.search)

/** The question of a site that a web page shows in a window of its own. */
export function PopupLoginWindow() {
  return (
    <div className="h-screen">
      <LoginPage
        question={JSON.parse(words.get('question')!)}
        onAnswer={login =>
          logFailure('The site got no answer.', window.browser.logIn(words.get('name')!, login))
        }
      />
    </div>
  )
}
