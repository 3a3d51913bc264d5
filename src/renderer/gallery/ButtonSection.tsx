import { BoldIcon, CopyIcon, ItalicIcon, PlusIcon, TrashIcon, UnderlineIcon } from 'lucide-react'
import { Button } from '../controls/button.tsx'
import { ButtonGroup, ButtonGroupText } from '../controls/button-group.tsx'
import { Spinner } from '../controls/spinner.tsx'
import { Toggle } from '../controls/toggle.tsx'
import { ToggleGroup, ToggleGroupItem } from '../controls/toggle-group.tsx'
import { Preview, Row, Section } from './Section.tsx'

const variants = ['default', 'secondary', 'outline', 'ghost', 'destructive', 'link'] as const
const sizes = ['xs', 'sm', 'default', 'lg'] as const

export function ButtonSection() {
  return (
    <Section title="Buttons">
      <Row name="Button">
        {variants.map(variant => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Row>
      <Row name="disabled">
        {variants.map(variant => (
          <Button key={variant} variant={variant} disabled>
            {variant}
          </Button>
        ))}
      </Row>
      <Row name="sizes">
        {sizes.map(size => (
          <Button key={size} size={size} variant="outline">
            <PlusIcon />
            {size}
          </Button>
        ))}
        <Button size="icon-xs" variant="ghost" aria-label="Copy">
          <CopyIcon />
        </Button>
        <Button size="icon-sm" variant="ghost" aria-label="Copy">
          <CopyIcon />
        </Button>
        <Button size="icon" variant="outline" aria-label="Copy">
          <CopyIcon />
        </Button>
        <Button size="icon-lg" aria-label="Copy">
          <CopyIcon />
        </Button>
        <Button disabled>
          <Spinner aria-hidden />
          Saving
        </Button>
      </Row>
      <Row name="Button group">
        <ButtonGroup aria-label="History">
          <Button variant="outline">Back</Button>
          <Button variant="outline">Forward</Button>
          <Button variant="outline" size="icon" aria-label="Delete">
            <TrashIcon />
          </Button>
        </ButtonGroup>
        <ButtonGroup aria-label="Zoom">
          <ButtonGroupText>Zoom</ButtonGroupText>
          <Button variant="outline">100%</Button>
        </ButtonGroup>
      </Row>
      <Row name="Toggle">
        <Toggle aria-label="Bold">
          <BoldIcon />
        </Toggle>
        <Toggle aria-label="Italic" defaultPressed>
          <ItalicIcon />
        </Toggle>
        <Toggle variant="outline">Wrap lines</Toggle>
        <Toggle variant="outline" disabled>
          Wrap lines
        </Toggle>
        <ToggleGroup type="multiple" defaultValue={['bold']} aria-label="Text style">
          <ToggleGroupItem value="bold" aria-label="Bold">
            <BoldIcon />
          </ToggleGroupItem>
          <ToggleGroupItem value="italic" aria-label="Italic">
            <ItalicIcon />
          </ToggleGroupItem>
          <ToggleGroupItem value="underline" aria-label="Underline">
            <UnderlineIcon />
          </ToggleGroupItem>
        </ToggleGroup>
      </Row>
      <Row name="Badge">
        <Preview name="badge" />
      </Row>
    </Section>
  )
}
