/*
 * Shows a dialog for creating or editing a category. The form checks its values against the shared
 * schema, and only valid ones reach `onSave`. Closing is left to the parent, which controls
 * `isOpen`.
 */
import { zodResolver } from '@hookform/resolvers/zod';
import { Button, Checkbox, Dialog, FormField, TextInput } from '@renderer/ui';
import { categoryFormSchema, type CategoryFormValues } from '@shared/schemas/menu';
import type { Category } from '@shared/types/records';
import { Controller, useForm } from 'react-hook-form';

export interface CategoryModalProps {
  /** The category to edit. Missing for a new one. */
  category?: Category;
  isOpen: boolean;
  onClose: () => void;
  /** Saves the category. The dialog is busy until this resolves, and the page closes it if the save succeeded. */
  onSave: (category: CategoryFormValues) => unknown;
}

/**
 * Mounts the form only while the dialog is open. The form reads its default values at mounting, so
 * each opening starts from the current category and drops text left from the last time.
 */
export function CategoryModal({ isOpen, ...rest }: CategoryModalProps) {
  return isOpen && <CategoryForm {...rest} />;
}

function CategoryForm({ category, onClose, onSave }: Omit<CategoryModalProps, 'isOpen'>) {
  // A new category starts active with an empty name. `??` replaces only a missing value, so a
  // stored `active: false` stays false. `isSubmitting` lasts until the promise returned by
  // `onSave` settles.
  const { control, handleSubmit, formState } = useForm({
    resolver: zodResolver(categoryFormSchema),
    defaultValues: { name: category?.name ?? '', active: category?.active ?? true },
  });
  return (
    <Dialog
      title={category ? 'Editar Categoria' : 'Nova Categoria'}
      size="sm"
      onClose={onClose}
      onSubmit={handleSubmit((values) => onSave(values))}
      busy={formState.isSubmitting}
      footer={
        <>
          <Button onClick={onClose}>Cancelar</Button>
          <Button variant="primary" type="submit" loading={formState.isSubmitting}>
            Salvar
          </Button>
        </>
      }
    >
      <FormField control={control} name="name" label="Nome">
        {(field) => <TextInput {...field} placeholder="Ex: Hambúrgueres" />}
      </FormField>
      <Controller
        control={control}
        name="active"
        render={({ field: { value, ...field } }) => (
          <Checkbox {...field} checked={value ?? true} label="Categoria Ativa" className="mt-3" />
        )}
      />
    </Dialog>
  );
}
