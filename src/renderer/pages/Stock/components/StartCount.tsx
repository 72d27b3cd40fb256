/*
 * Renders the dialog that opens a new stock count and hands the created session to the parent. The
 * form state lives here and is read by start() when the dialog submits. Name and category go to
 * the main process, while the chosen part is left out of that request and reaches only the parent,
 * next to the session.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Field, Select, TextInput, toast } from '@renderer/ui';
import type { StockCount } from '@shared/channels/stock';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import type { InventoryPart } from '../inventory-filters';

const PARTS: { value: InventoryPart | null; label: string }[] = [
  { value: null, label: 'Qualquer Tipo (Insumos + Bebidas)' },
  { value: 'ingredients', label: 'Apenas Insumos & Matérias-Primas' },
  { value: 'finished', label: 'Apenas Bebidas & Produtos Prontos' },
];

/**
 * onStart gets the session as the main process returned it. start() does not call onClose after a
 * success, so taking the dialog off the screen is up to the parent.
 */
interface StartCountProps {
  onStart: (count: StockCount, part: InventoryPart | null) => void;
  onClose: () => void;
}

export function StartCount({ onStart, onClose }: StartCountProps) {
  const { invoke } = useIpc();
  // Until the categories arrive the list is empty, so the select offers just the entry for all
  // categories and the form can already be used.
  const categories = useRequest(IpcChannel.MENU_GET_CATEGORIES, []).data ?? [];
  const [name, setName] = useState('');
  const [categoryId, setCategoryId] = useState<number | null>(null);
  const [part, setPart] = useState<InventoryPart | null>(null);
  // Set on submit and not cleared while typing. The field also checks the current name, so the
  // error goes away with the first letter, yet returns if the name is emptied again.
  const [isNameMissing, setIsNameMissing] = useState(false);

  async function start() {
    setIsNameMissing(!name.trim());
    // Tests the name itself, because the state set one line above is not visible until the next
    // render. A name of spaces counts as missing.
    if (!name.trim()) return;
    const request = invoke(IpcChannel.STOCK_BALANCE_CREATE, { name, categoryId });
    const started = await orToast(request, 'Erro ao iniciar contagem');
    if (!started) return;
    toast.success(`Sessão de contagem "${name}" iniciada!`);
    onStart(started.session, part);
  }

  return (
    <RecordDialog
      title="Realizar Balanço Físico (Inventário)"
      submitLabel="Iniciar Sessão de Contagem"
      savingLabel="Preparando Itens..."
      onClose={onClose}
      onSubmit={start}
    >
      {() => (
        <div className="space-y-4">
          <div>
            <h3 className="text-lg font-bold">Novo Inventário Físico</h3>
            <p className="text-muted">
              Isso congelará os estoques de sistema dos itens selecionados para a realização do levantamento físico.
            </p>
          </div>
          <Field
            label="Nome / Identificação"
            required
            error={isNameMissing && !name.trim() ? 'Dê um nome ao balanço' : undefined}
          >
            <TextInput value={name} onChange={setName} placeholder="Ex: Balanço Geral de Insumos - Junho" />
          </Field>
          <Field label="Filtrar por Categoria (Opcional)">
            <Select
              options={[
                { value: null, label: 'Todas as Categorias (Balanço Geral)' },
                ...categories.map((category) => ({ value: category.id, label: category.name })),
              ]}
              value={categoryId}
              onChange={setCategoryId}
            />
          </Field>
          <Field label="Escopo do Balanço (Tipo de Produto)">
            <Select options={PARTS} value={part} onChange={setPart} />
          </Field>
        </div>
      )}
    </RecordDialog>
  );
}
