/*
 * Maps the stock values of the shared code to the Portuguese texts, icons and tones of the
 * interface. Each map is a Record over the full set of values, so a value added to the shared
 * types without an entry here fails to compile. The value lists are imported as types only, which
 * adds no run-time dependency on the schemas.
 */
import type { Tone } from '@renderer/ui';
import type { STOCK_ADJUSTMENT_CATEGORIES } from '@shared/schemas/stock';
import type { Product } from '@shared/types/records';
import type { STOCK_ALERT_TYPES, StockMovementType } from '@shared/types/values';
import {
  ArrowDownToLine,
  ArrowUpFromLine,
  ClipboardCheck,
  type LucideIcon,
  ShoppingCart,
  TriangleAlert,
} from 'lucide-react';

/** How the dashboard's list of recent activity shows each kind of stock movement. */
export const MOVEMENT_EVENTS: Readonly<Record<StockMovementType, { label: string; icon: LucideIcon; tone: Tone }>> = {
  sale: { label: 'Venda Direta', icon: ShoppingCart, tone: 'danger' },
  purchase: { label: 'Entrada por Compra', icon: ArrowDownToLine, tone: 'success' },
  recipe_consumption: { label: 'Consumo Ficha Técnica', icon: ArrowUpFromLine, tone: 'warning' },
  count_adjustment: { label: 'Ajuste de Balanço', icon: ClipboardCheck, tone: 'info' },
  adjustment_in: { label: 'Ajuste Entrada Manual', icon: ArrowDownToLine, tone: 'success' },
  adjustment_out: { label: 'Ajuste Saída Manual', icon: ArrowUpFromLine, tone: 'danger' },
  sale_cancel: { label: 'Ajuste Geral', icon: TriangleAlert, tone: 'warning' },
};

export const ALERT_LABELS: Readonly<Record<(typeof STOCK_ALERT_TYPES)[number], string>> = {
  negative_stock: 'Estoque Negativo',
  out_of_stock: 'Esgotado',
  low_stock: 'Estoque Baixo',
};

/**
 * The type "both" stands for products that are sold and also used as ingredients. The adjustment
 * dialog takes only the label and ignores the tone.
 */
export const PRODUCT_TYPE_BADGES: Readonly<Record<Product['productType'], { label: string; tone: Tone }>> = {
  ingredient: { label: 'Insumo', tone: 'info' },
  both: { label: 'Misto', tone: 'warning' },
  finished: { label: 'Venda', tone: 'neutral' },
};

/**
 * The keys are what an adjustment sends, so a text can be reworded without touching stored data.
 * The order in the select comes from the schema's list, not from here.
 */
export const ADJUSTMENT_CATEGORY_LABELS: Readonly<Record<(typeof STOCK_ADJUSTMENT_CATEGORIES)[number], string>> = {
  acerto: 'Acerto Administrativo / Correção',
  perda: 'Perda / Desperdício / Sobra',
  consumo: 'Consumo Interno / Teste',
  avaria: 'Avaria / Quebra / Estrago',
  doacao: 'Doação / Cortesia',
};
