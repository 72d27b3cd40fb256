/*
 * Draws the bar above a category's products: its name, a switch for its active state, and a set of
 * buttons that depends on the page's state. While products are selected and quick-edit mode is
 * off, the buttons act on the selection. Otherwise they start, cancel and save quick edits. The
 * bar keeps no state of its own: flags come in through the props and the support mode store, and
 * clicks go back out through callbacks.
 */
import { useSupportModeStore } from '@renderer/lib';
import { Badge, Button, Switch } from '@renderer/ui';
import type { CategorySummary } from '@shared/channels/menu';
import { Check, Eye, EyeOff, FolderInput, Percent, Save, Sparkles, SquarePen, X } from 'lucide-react';

import type { QuickEditing } from '../useQuickEdits';

interface CategoryBarProps {
  category: CategorySummary;
  selectedCount: number;
  /**
   * State and commands of the quick-edit session. `isQuickEditMode` also decides which set of
   * buttons the bar shows.
   */
  quickEditing: QuickEditing;
  /** True while a bulk action runs. */
  busy: boolean;
  onSetActive: (active: boolean) => unknown;
  onSetAvailable: (available: boolean) => unknown;
  /**
   * `selection` comes from the buttons for selected products, `category` from the price button in
   * quick-edit mode.
   */
  onAdjustPrices: (scope: 'category' | 'selection') => void;
  onMove: () => void;
  onClearSelection: () => void;
  /** Generates pictures for the products with AI. Undefined while no product is listed. */
  onGenerateImages?: () => unknown;
}

/**
 * Takes out what only the bar needs and passes `rest` on unchanged to whichever button set is
 * shown. `busy` is named separately because the active switch needs it too.
 */
export function CategoryBar({ category, selectedCount, busy, onSetActive, ...rest }: CategoryBarProps) {
  const { name, active } = category;
  // Quick-edit mode wins over a selection. With 3 products selected the bar shows "3 SELECIONADOS"
  // and the bulk actions, but once the mode is on it shows the edit buttons, so Cancel and Save
  // stay within reach.
  const hasSelection = selectedCount > 0 && !rest.quickEditing.isQuickEditMode;
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <div className="flex min-w-0 flex-1 basis-72 items-center gap-3">
        <h2 className="min-w-0 truncate text-xl font-bold" title={name}>
          {name}
        </h2>
        <span title={active ? 'Desativar categoria' : 'Ativar categoria'} className="flex">
          <Switch
            label={active ? 'Desativar categoria' : 'Ativar categoria'}
            checked={active}
            disabled={busy}
            onChange={onSetActive}
          />
        </span>
        <Badge tone={active ? 'success' : 'neutral'}>{active ? 'Ativa' : 'Inativa'}</Badge>
        {hasSelection && (
          <Badge tone="brand" solid>
            {`${selectedCount} SELECIONADO${selectedCount > 1 ? 'S' : ''}`}
          </Badge>
        )}
      </div>
      <div className="flex flex-wrap items-center gap-2">
        {hasSelection ? <SelectionActions busy={busy} {...rest} /> : <EditActions busy={busy} {...rest} />}
      </div>
    </div>
  );
}

type ActionsProps = Omit<CategoryBarProps, 'category' | 'selectedCount' | 'onSetActive'>;

/**
 * Builds the buttons from a table, so that `busy` blocks the whole set in one place while a bulk
 * action runs.
 */
function SelectionActions({ busy, onSetAvailable, onAdjustPrices, onMove, onClearSelection }: ActionsProps) {
  const actions = [
    {
      label: 'Ativar',
      title: 'Disponibilizar produtos selecionados (Ativar)',
      icon: Eye,
      onClick: () => void onSetAvailable(true),
    },
    {
      label: 'Desativar',
      title: 'Indisponibilizar produtos selecionados (Desativar)',
      icon: EyeOff,
      onClick: () => void onSetAvailable(false),
    },
    {
      label: 'Reajustar',
      title: 'Reajustar preços dos produtos selecionados',
      icon: Percent,
      onClick: () => onAdjustPrices('selection'),
    },
    { label: 'Mover', title: 'Mudar categoria dos produtos selecionados', icon: FolderInput, onClick: onMove },
    { label: 'Limpar', title: 'Limpar seleção', icon: X, onClick: onClearSelection },
  ];
  // The label serves as React key and as button text, so two actions must not share one. The other
  // properties go to `Button` as they are.
  return actions.map(({ label, ...action }) => (
    <Button key={label} size="sm" disabled={busy} {...action}>
      {label}
    </Button>
  ));
}

/**
 * Offers the price button only in quick-edit mode, and the picture and exit buttons only in
 * support mode while nothing is being saved. The save button needs pending changes, and its text
 * tests `saving` before `saved`.
 */
function EditActions({ busy, quickEditing, onAdjustPrices, onGenerateImages }: ActionsProps) {
  const { isSupportMode, disableSupportMode } = useSupportModeStore();
  const { isQuickEditMode, hasPendingChanges, saving, saved, start, cancel, save } = quickEditing;
  // Changes can be pending outside quick-edit mode, because the switches in the product rows write
  // to the quick-edit store in either mode. Cancel must then be offered as well, or those changes
  // could only be saved.
  const isEditing = isQuickEditMode || hasPendingChanges;
  return (
    <>
      {isQuickEditMode && (
        <Button size="sm" icon={Percent} disabled={busy || saving} onClick={() => onAdjustPrices('category')}>
          Reajustar Preços
        </Button>
      )}
      {isSupportMode && !saving && (
        <>
          {onGenerateImages && (
            <Button
              size="sm"
              icon={Sparkles}
              title="Gerar imagens automáticas com IA para os produtos selecionados ou sem imagem"
              onClick={() => void onGenerateImages()}
            >
              Gerar Imagens IA
            </Button>
          )}
          <Button size="sm" title="Encerrar o modo suporte e ocultar botões de IA" onClick={disableSupportMode}>
            Encerrar Modo Suporte
          </Button>
        </>
      )}
      <Button
        size="sm"
        icon={isEditing ? X : SquarePen}
        disabled={saving}
        onClick={isEditing ? () => void cancel() : start}
      >
        {isEditing ? 'Cancelar' : 'Edição Rápida'}
      </Button>
      <Button
        size="sm"
        variant={saved && !hasPendingChanges ? 'success' : 'primary'}
        icon={saved ? Check : Save}
        disabled={!hasPendingChanges || saving}
        onClick={() => void save()}
      >
        {saving ? 'Salvando...' : saved ? 'Salvo!' : 'Salvar'}
      </Button>
    </>
  );
}
