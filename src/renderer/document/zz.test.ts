import { test } from 'vitest'
import { createDocumentEditor } from './document-schema.ts'
test('x', () => {
  const editor = createDocumentEditor()
  for (const html of [
    '<p><span style="font-weight:700;">Hello</span><span> world</span></p>',
    '<b style="font-weight:normal;" id="docs-internal-guid-1"><p dir="ltr"><span style="font-size:11pt;font-weight:700;">Hello</span><span style="font-size:11pt;color:#000000;"> world</span></p></b>',
    '<p>a <i>b</i> <font color="red">c</font></p><h7>x</h7><div>one</div><div>two</div>text<br>more',
    '<ul><li><p>a</p></li><li><input type="checkbox" checked> done</li></ul><ol start="3"><li>x</li></ol>',
    '<dl><dt>t</dt><dd>d</dd></dl>',
  ]) console.log(JSON.stringify(editor.tryParseHTMLToBlocks(html).map(b => [b.type, b.content, b.props])))
})
