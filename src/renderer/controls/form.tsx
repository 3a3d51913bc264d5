/*
 * Joins react-hook-form to accessible markup through two contexts. FormField publishes the field's
 * name and renders the Controller, FormItem below it publishes an id, and the label, control,
 * description and message read both through useFormField. They derive matching ids from that one
 * id, which is how they point at each other. So these parts must stand inside a FormItem, inside a
 * FormField, inside a Form.
 */
import { Slot } from 'radix-ui'
import { type ComponentProps, createContext, useContext, useId } from 'react'
import {
  Controller,
  type ControllerProps,
  type FieldPath,
  type FieldValues,
  FormProvider,
  useFormContext,
  useFormState,
} from 'react-hook-form'
import { Field, FieldDescription, FieldError } from './field.tsx'
import { Label } from './label.tsx'

/** Spread the result of `useForm` into it, around a plain `form` element. */
export const Form = FormProvider

const FieldNameContext = createContext<string | null>(null)
const ItemIdContext = createContext<string | null>(null)

export function FormField<Values extends FieldValues, Name extends FieldPath<Values>>(
  props: ControllerProps<Values, Name>,
) {
  return (
    <FieldNameContext value={props.name}>
      <Controller {...props} />
    </FieldNameContext>
  )
}

/** The ids that tie label, control, description and error of one field together. */
export function useFormField() {
  const name = useContext(FieldNameContext)
  const id = useContext(ItemIdContext)
  const { getFieldState } = useFormContext()
  // Renders the calling part again when this field's state changes. The name may still be null
  // here, because hooks have to run before the check below can throw.
  const formState = useFormState({ name: name ?? undefined })
  if (name === null || id === null)
    throw new Error('This form control stands outside a FormField and its FormItem.')
  return {
    ...getFieldState(name, formState),
    controlId: `${id}-control`,
    descriptionId: `${id}-description`,
    errorId: `${id}-error`,
    name,
  }
}

export function FormItem(props: ComponentProps<typeof Field>) {
  return (
    <ItemIdContext value={useId()}>
      <Field data-slot="form-item" {...props} />
    </ItemIdContext>
  )
}

export function FormLabel(props: ComponentProps<typeof Label>) {
  const { controlId } = useFormField()
  return <Label data-slot="form-label" htmlFor={controlId} {...props} />
}

/** Gives its one child, the control, its id and what screen readers need. */
export function FormControl(props: ComponentProps<typeof Slot.Root>) {
  const { controlId, descriptionId, error, errorId } = useFormField()
  // The error's id is named only while there is an error to read out. An id passed in props
  // replaces controlId, and the label's htmlFor would then lead nowhere.
  return (
    <Slot.Root
      data-slot="form-control"
      id={controlId}
      aria-describedby={error ? `${descriptionId} ${errorId}` : descriptionId}
      aria-invalid={Boolean(error)}
      {...props}
    />
  )
}

export function FormDescription(props: ComponentProps<typeof FieldDescription>) {
  const { descriptionId } = useFormField()
  return <FieldDescription data-slot="form-description" id={descriptionId} {...props} />
}

/** The field's validation error; nothing while the field is valid. */
export function FormMessage({ children, ...props }: ComponentProps<typeof FieldError>) {
  const { error, errorId } = useFormField()
  // The error's own message goes before the children, which stand in only where it is null or
  // undefined.
  return (
    <FieldError data-slot="form-message" id={errorId} {...props}>
      {error?.message ?? children}
    </FieldError>
  )
}
