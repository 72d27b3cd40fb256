import type { ReactElement } from 'react';
import {
  type Control,
  type ControllerRenderProps,
  type FieldPath,
  type FieldValues,
  useController,
} from 'react-hook-form';

import { Field, type FieldProps } from './Field';

export interface FormFieldProps<Values extends FieldValues, Name extends FieldPath<Values>> extends Omit<
  FieldProps,
  'error' | 'children'
> {
  control: Control<Values>;
  name: Name;
  /** Draws the input: `{(field) => <TextInput {...field} />}` */
  children: (field: ControllerRenderProps<Values, Name>) => ReactElement;
}

/** Connects a `Field` to a react-hook-form form, and shows the validation error of its input. */
export function FormField<Values extends FieldValues, Name extends FieldPath<Values>>({
  control,
  name,
  children,
  ...field
}: FormFieldProps<Values, Name>) {
  const controller = useController({ control, name });
  return (
    <Field {...field} error={controller.fieldState.error?.message}>
      {children(controller.field)}
    </Field>
  );
}
