import { zodResolver } from '@hookform/resolvers/zod';
import { Badge, Button, Dialog, Tabs, toast } from '@renderer/ui';
import type { ProductDetails } from '@shared/channels/menu';
import { productFormSchema } from '@shared/schemas/menu';
import type { Category } from '@shared/types/records';
import type { Changes } from '@shared/utils/changes';
import { useEffect, useState } from 'react';
import { type FieldErrors, type Resolver, useForm, useWatch } from 'react-hook-form';

import { ExtraGroups } from './ExtraGroups';
import {
  changesOfProduct,
  firstError,
  PRODUCT_TYPE_LABELS,
  type ProductControl,
  type ProductFields,
  toFormValues,
} from './product-form';
import { ProductBasics } from './ProductBasics';

export interface ProductModalProps {
  /** The product to edit. Missing for a new one. */
  product?: ProductDetails;
  categories: readonly Category[];
  defaultCategoryId?: number;
  isOpen: boolean;
  onClose: () => void;
  /** Saves the product. The dialog is busy until this resolves, and the page closes it if the save succeeded. */
  onSave: (product: ProductFields, changes: Changes<ProductFields>) => unknown;
}

export function ProductModal({ isOpen, ...rest }: ProductModalProps) {
  return isOpen && <ProductForm {...rest} />;
}

type TabName = 'basic' | 'groups';
const tabOf = (path: string): TabName => (path.startsWith('extraGroups') ? 'groups' : 'basic');

function ProductForm({
  product,
  categories,
  defaultCategoryId = categories[0]?.id ?? 0,
  onClose,
  onSave,
}: Omit<ProductModalProps, 'isOpen'>) {
  const [before] = useState(() => toFormValues(product, defaultCategoryId));
  const form = useForm<ProductFields>({
    // This cast is safe: the schema allows missing fields, but this form always has all of them.
    resolver: zodResolver(productFormSchema) as Resolver<ProductFields>,
    defaultValues: before,
    // The first invalid field may be on a hidden tab, so `showFirstError` handles the focus instead.
    shouldFocusError: false,
  });
  const { control, handleSubmit, setFocus } = form;
  const { dirtyFields, isSubmitting } = form.formState;
  const [tab, setTab] = useState<TabName>('basic');
  const [wrongField, setWrongField] = useState<{ path: string } | null>(null);
  useEffect(() => {
    if (wrongField) setFocus(wrongField.path as keyof ProductFields);
  }, [wrongField, setFocus]);

  function showFirstError(errors: FieldErrors<ProductFields>) {
    const error = firstError(errors);
    if (!error) return;
    toast.invalid(error.message);
    setTab(tabOf(error.path));
    setWrongField({ path: error.path });
  }

  return (
    <Dialog
      title={
        <span className="flex items-center gap-3">
          Editar Produto
          <AvailabilityBadge control={control} />
        </span>
      }
      description={<Summary control={control} categories={categories} />}
      size="xl"
      onClose={onClose}
      onSubmit={handleSubmit((values) => onSave(values, changesOfProduct(before, values, dirtyFields)), showFirstError)}
      busy={isSubmitting}
      initialFocus={() => {
        setFocus('name');
        return false; // tells the dialog not to set the focus itself
      }}
      footer={
        <>
          <Button onClick={onClose}>Cancelar</Button>
          <Button variant="primary" type="submit" loading={isSubmitting}>
            Salvar Produto
          </Button>
        </>
      }
    >
      <Tabs
        label="Partes do produto"
        tabs={[
          { value: 'basic', label: 'Informações Básicas' },
          { value: 'groups', label: 'Grupos de Adicionais', badge: <GroupCount control={control} /> },
        ]}
        value={tab}
        onChange={setTab}
        // The tabs stay in view while the form scrolls under them.
        className="*:first:bg-surface relative *:first:sticky *:first:-top-5 *:first:z-10 *:first:-mt-5 *:first:pt-1"
      >
        {tab === 'basic' ? (
          <ProductBasics form={form} productId={product?.id} categories={categories} />
        ) : (
          <ExtraGroups control={control} />
        )}
      </Tabs>
    </Dialog>
  );
}

function AvailabilityBadge({ control }: { control: ProductControl }) {
  const available = useWatch({ control, name: 'available' });
  return <Badge tone={available ? 'success' : 'danger'}>{available ? 'Disponível' : 'Indisponível'}</Badge>;
}

function GroupCount({ control }: { control: ProductControl }) {
  const count = useWatch({ control, name: 'extraGroups', compute: (groups) => groups.length });
  return <span>{`(${count})`}</span>;
}

function Summary({ control, categories }: { control: ProductControl; categories: readonly Category[] }) {
  const [categoryId, minutes, type] = useWatch({ control, name: ['categoryId', 'preparationTimeMin', 'productType'] });
  const category = categories.find(({ id }) => id === categoryId)?.name ?? 'Sem categoria';
  return `Categoria: ${category} • Tempo Prep: ${minutes ?? '—'} min • Tipo: ${PRODUCT_TYPE_LABELS[type].short}`;
}
