import {
  Button,
  Cell,
  Checkbox,
  HeadCell,
  IconButton,
  MoneyInput,
  TableFrame,
  TableHead,
  TableRow,
  TextInput,
} from '@renderer/ui';
import type { MenuImportItem } from '@shared/schemas/menu';
import { Plus, Trash2 } from 'lucide-react';
import { memo, useCallback } from 'react';

/** A product that the AI has read from a photo of the menu, with the corrections that staff have made. */
export interface ReviewedItem extends MenuImportItem {
  key: number;
  selected: boolean;
}

let lastKey = 0;
export const toReview = (item: MenuImportItem): ReviewedItem => ({ ...item, key: ++lastKey, selected: true });

interface ImportReviewProps {
  items: ReviewedItem[];
  onChange: (change: (items: ReviewedItem[]) => ReviewedItem[]) => void;
}

export function ImportReview({ items, onChange }: ImportReviewProps) {
  const selectAll = (selected: boolean) => onChange((present) => present.map((item) => ({ ...item, selected })));
  const addItem = () =>
    onChange((present) => [
      ...present,
      toReview({ name: 'Novo Item', description: '', price: 0, categoryName: 'Lanches' }),
    ]);
  const edit = useCallback(
    (key: number, fields: Partial<ReviewedItem>) =>
      onChange((present) => present.map((item) => (item.key === key ? { ...item, ...fields } : item))),
    [onChange],
  );
  const remove = useCallback(
    (key: number) => onChange((present) => present.filter((item) => item.key !== key)),
    [onChange],
  );

  return (
    <section aria-label="Conferir Itens Extraídos">
      <div className="mb-3 flex flex-wrap items-center gap-2">
        <h3 className="min-w-0 flex-1 basis-60 text-lg font-bold">Conferir Itens Extraídos</h3>
        <Button size="sm" onClick={() => selectAll(true)}>
          Selecionar Todos
        </Button>
        <Button size="sm" onClick={() => selectAll(false)}>
          Remover Todos
        </Button>
      </div>
      <TableFrame label="Itens extraídos">
        <TableHead>
          <HeadCell className="w-14">Sim</HeadCell>
          <HeadCell>Produto</HeadCell>
          <HeadCell>Categoria</HeadCell>
          <HeadCell>Preço</HeadCell>
          <HeadCell className="w-14" aria-label="Excluir" />
        </TableHead>
        <tbody>
          {items.map((item) => (
            <ItemRow key={item.key} item={item} onEdit={edit} onRemove={remove} />
          ))}
        </tbody>
      </TableFrame>
      <Button icon={Plus} variant="ghost" className="mt-3" onClick={addItem}>
        Adicionar Item Manualmente
      </Button>
    </section>
  );
}

interface ItemRowProps {
  item: ReviewedItem;
  onEdit: (key: number, fields: Partial<ReviewedItem>) => void;
  onRemove: (key: number) => void;
}

/** Memoized, because a long menu has hundreds of rows: typing must only render the edited row again. */
const ItemRow = memo(function ItemRow({ item, onEdit, onRemove }: ItemRowProps) {
  const { key, name, description, categoryName, price, selected } = item;
  return (
    <TableRow className={selected ? undefined : 'opacity-55'}>
      <Cell className="align-top">
        <Checkbox
          label={`Importar ${name}`}
          hideLabel
          checked={selected}
          onChange={(next) => onEdit(key, { selected: next })}
        />
      </Cell>
      <Cell className="min-w-64 space-y-1.5">
        <TextInput aria-label="Nome do produto" value={name} onChange={(next) => onEdit(key, { name: next })} />
        <TextInput
          aria-label="Descrição"
          placeholder="Adicionar descrição..."
          value={description ?? ''}
          onChange={(next) => onEdit(key, { description: next })}
        />
      </Cell>
      <Cell className="w-56 min-w-44 align-top">
        <TextInput
          aria-label="Categoria"
          value={categoryName}
          onChange={(next) => onEdit(key, { categoryName: next })}
        />
      </Cell>
      <Cell className="w-40 min-w-32 align-top">
        <MoneyInput
          aria-label="Preço"
          value={price}
          onChange={(next) => onEdit(key, { price: next })}
          className={price === 0 ? '*:text-danger' : undefined}
        />
      </Cell>
      <Cell className="align-top">
        <IconButton icon={Trash2} label={`Excluir ${name}`} variant="danger" onClick={() => onRemove(key)} />
      </Cell>
    </TableRow>
  );
});
