import { cn, formatCurrency, orToast, useIpc, useRequest } from '@renderer/lib';
import {
  Button,
  Cell,
  ErrorState,
  HeadCell,
  IconButton,
  NumberInput,
  SkeletonRows,
  TableFrame,
  TableHead,
  TableRow,
  TextInput,
  toast,
} from '@renderer/ui';
import type { InventoryProduct, RecipeLine } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { changesOf } from '@shared/utils/changes';
import { mentions } from '@shared/utils/search';
import { referenceCost } from '@shared/utils/stock';
import { Save, Trash2 } from 'lucide-react';
import { useState } from 'react';

import { ProductSearch } from './ProductSearch';

export interface RecipeEditorProps {
  productId: number;
  /** The price in the product's form, even if it isn't saved yet. */
  salePrice: number;
  /** Called with the cost of the ingredients after the recipe was saved. */
  onCostChange: (cost: number) => void;
  /** Called with true when staff change the recipe, and with false when it is saved. */
  onUnsavedChange: (isUnsaved: boolean) => void;
}

/** Edits the recipe of a product. Each sale of the product takes these ingredients from stock. */
export function RecipeEditor(props: RecipeEditorProps) {
  const inventory = useRequest(IpcChannel.STOCK_GET_PRODUCTS, []);
  const recipe = useRequest(IpcChannel.STOCK_GET_RECIPE, [props.productId]);
  // Don't show an empty recipe if the stored one can't be loaded: staff would take it for the real one.
  if (inventory.error || recipe.error) {
    return (
      <ErrorState
        message="Erro ao carregar Ficha Técnica."
        onRetry={() => Promise.all([inventory.reload(), recipe.reload()])}
      />
    );
  }
  if (!inventory.data || !recipe.data) return <SkeletonRows rows={4} />;
  const ingredients = inventory.data.filter(
    ({ id, productType }) => id !== props.productId && productType !== 'finished',
  );
  return <RecipeForm key={props.productId} {...props} ingredients={ingredients} stored={recipe.data} />;
}

interface Line {
  /** Missing for a line that isn't saved yet. */
  id?: number;
  ingredientId: number;
  name: string;
  unit: string;
  quantity: number;
  unitCost: number;
  notes: string;
}

const toLine = ({ id, ingredientId, ingredient, unit, quantity, unitCost, notes }: RecipeLine): Line => ({
  id,
  ingredientId,
  name: ingredient.name,
  unit,
  quantity,
  unitCost,
  notes: notes ?? '',
});

const sumCosts = (lines: readonly Pick<Line, 'quantity' | 'unitCost'>[]) =>
  lines.reduce((cost, { quantity, unitCost }) => cost + quantity * unitCost, 0);

interface RecipeFormProps extends RecipeEditorProps {
  ingredients: InventoryProduct[];
  stored: RecipeLine[];
}

function RecipeForm({ productId, salePrice, onCostChange, onUnsavedChange, ingredients, stored }: RecipeFormProps) {
  const { invoke } = useIpc();
  const [lines, setLines] = useState(() => stored.map(toLine));
  const [storedLines, setStoredLines] = useState(lines);
  const [saving, setSaving] = useState(false);

  function change(next: Line[]) {
    setLines(next);
    onUnsavedChange(true);
  }

  function add(ingredient: InventoryProduct) {
    if (lines.some(({ ingredientId }) => ingredientId === ingredient.id)) {
      return toast.info('Ingrediente já adicionado. Apenas aumente a quantidade.');
    }
    const { id, name, stockUnit } = ingredient;
    const line = { ingredientId: id, name, unit: stockUnit || 'un', quantity: 1, notes: '' };
    change([...lines, { ...line, unitCost: referenceCost(ingredient) }]);
  }

  const edit = (position: number, fields: Partial<Line>) =>
    change(lines.map((line, index) => (index === position ? { ...line, ...fields } : line)));

  async function save() {
    setSaving(true);
    await orToast(store(), 'Erro ao salvar Ficha Técnica');
    setSaving(false);
  }

  async function store() {
    const { items = [] } = changesOf({ items: storedLines }, { items: lines });
    await invoke(IpcChannel.STOCK_SAVE_RECIPE, { productId, items }, 'changes');
    toast.success('Ficha Técnica (composição) salva com sucesso!');
    onUnsavedChange(false);
    // Load the saved recipe, because saving has also updated the cost of each line.
    const kept = await invoke(IpcChannel.STOCK_GET_RECIPE, productId);
    setLines(kept.map(toLine));
    setStoredLines(kept.map(toLine));
    onCostChange(sumCosts(kept));
  }

  return (
    <fieldset disabled={saving} className="flex min-w-0 flex-col gap-5">
      <ProductSearch
        label="Pesquisar Insumos / Ingredientes"
        placeholder="Digite o nome de um insumo cadastrado para adicionar..."
        products={ingredients}
        isFound={({ name }, search) => mentions(name, search)}
        details={(ingredient) => `Ref Custo: ${formatCurrency(referenceCost(ingredient))} / ${ingredient.stockUnit}`}
        missing='Insumos são criados em "Estoque", com o botão "Cadastrar Insumo".'
        onChoose={add}
      />

      {lines.length === 0 ? (
        <p className="text-muted py-6 text-center">
          Nenhum ingrediente adicionado ainda. Pesquise e adicione acima para compor a Ficha Técnica.
        </p>
      ) : (
        <>
          {/* The scroll margin keeps a focused field out from behind the button that saves the recipe. */}
          <TableFrame label="Ingredientes" className="**:scroll-my-20">
            <TableHead>
              <HeadCell>Ingrediente / Insumo</HeadCell>
              <HeadCell>Unidade</HeadCell>
              <HeadCell>Qtd Receita</HeadCell>
              <HeadCell align="right">Custo Unitário</HeadCell>
              <HeadCell align="right">Custo Total</HeadCell>
              <HeadCell>Remover</HeadCell>
            </TableHead>
            <tbody>
              {lines.map(({ ingredientId, name, unit, quantity, unitCost, notes }, position) => (
                // The ingredient's id alone isn't unique: an imported recipe may have two lines for one ingredient.
                <TableRow key={`${ingredientId} ${position}`}>
                  <Cell className="min-w-60">
                    <span className="mb-1 block font-semibold">{name}</span>
                    <TextInput
                      aria-label={`Nota de ${name}`}
                      placeholder="Nota (ex: fatia fina, temperado)"
                      value={notes}
                      onChange={(next) => edit(position, { notes: next })}
                    />
                  </Cell>
                  <Cell>{unit}</Cell>
                  <Cell>
                    <NumberInput
                      aria-label={`Quantidade de ${name}`}
                      decimals={3}
                      unit={unit}
                      hideUnit
                      step={0.001}
                      value={quantity}
                      onChange={(next) => edit(position, { quantity: next })}
                      className="w-28"
                    />
                  </Cell>
                  <Cell align="right">{formatCurrency(unitCost)}</Cell>
                  <Cell align="right" className="font-semibold">
                    {formatCurrency(quantity * unitCost)}
                  </Cell>
                  <Cell align="center">
                    <IconButton
                      icon={Trash2}
                      label={`Remover ${name}`}
                      variant="danger"
                      onClick={() => change(lines.filter((_line, index) => index !== position))}
                    />
                  </Cell>
                </TableRow>
              ))}
            </tbody>
          </TableFrame>
          <Totals salePrice={salePrice} cost={sumCosts(lines)} />
        </>
      )}

      {(lines.length > 0 || storedLines.length > 0) && (
        <div className="bg-surface sticky -bottom-5 z-5 flex justify-end py-3">
          <Button icon={Save} variant="primary" disabled={saving} onClick={save}>
            {saving ? 'Gravando Composição...' : 'Salvar Ficha Técnica'}
          </Button>
        </div>
      )}
    </fieldset>
  );
}

function Totals({ salePrice, cost }: { salePrice: number; cost: number }) {
  const profit = salePrice - cost;
  const margin = salePrice > 0 ? (profit / salePrice) * 100 : 0;
  const figures = [
    { label: 'Preço de Venda', value: formatCurrency(salePrice) },
    { label: 'Custo Calculado', value: formatCurrency(cost) },
    {
      label: 'Margem de Lucro Bruto',
      value: `${margin.toFixed(1)}% (${formatCurrency(profit)})`,
      look: margin > 40 ? 'text-success' : margin > 20 ? 'text-warning' : 'text-danger',
    },
  ];
  return (
    <dl className="grid gap-3 sm:grid-cols-3">
      {figures.map(({ label, value, look }) => (
        <div key={label} className="bg-sunken rounded-lg px-4 py-3">
          <dt className="text-muted text-sm">{label}</dt>
          <dd className={cn('text-lg font-bold', look)}>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
