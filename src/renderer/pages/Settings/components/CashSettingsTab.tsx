/*
 * Edits the cash register settings: blind closing, the sections of the closing report and, through
 * `CashCategories`, the categories. The outer component loads the stored settings and hands them
 * to the form, which keeps the user's edits separately as changes. Categories are created at once
 * by their own request, but the save button also adds a name that is still in the field before it
 * saves the rest.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { useChanges } from '@renderer/lib/useChanges';
import { Card, Loaded, toast } from '@renderer/ui';
import type { CashSettings } from '@shared/channels/cash';
import { type CashReportConfig, DEFAULT_CASH_REPORT_CONFIG as DEFAULT_SECTIONS } from '@shared/schemas/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { CashCategories } from './CashCategories';
import { SaveBar } from './SaveBar';

export default function CashSettingsTab() {
  // If the settings can't be loaded, no form is shown. A form with the default settings would overwrite the stored
  // ones.
  const settings = useRequest(IpcChannel.CASH_GET_SETTINGS, [], { reloadOn: ['settings:updated'] });
  return (
    <Loaded request={settings}>{(stored) => <CashSettingsForm stored={stored} onSaved={settings.reload} />}</Loaded>
  );
}

/**
 * The toggles of the report card are built from this list, so a new field of `CashReportConfig`
 * needs an entry here before staff can switch it.
 */
const SECTIONS: { key: keyof CashReportConfig; label: string; sublabel: string }[] = [
  {
    key: 'showPaymentMethods',
    label: 'Formas de pagamento detalhadas',
    sublabel: 'Exibe dinheiro, cartão e Pix separadamente',
  },
  {
    key: 'showChannels',
    label: 'Canais de pedido',
    sublabel: 'Agrupa vendas por canal (Balcão, iFood, WhatsApp...)',
  },
  {
    key: 'showExpenses',
    label: 'Lista de despesas e sangrias',
    sublabel: 'Exibe todas as saídas manuais do caixa',
  },
  {
    key: 'showReconciliation',
    label: 'Seção de Auditoria Gerencial',
    sublabel: 'Exibe os valores confirmados pelo gerente',
  },
];

function CashSettingsForm({ stored, onSaved }: { stored: CashSettings; onSaved: () => Promise<void> }) {
  const { invoke } = useIpc();
  // The defaults come first, so that they fill in sections that the stored settings lack. If `{
  // showChannels: false }` is stored, that section stays off and the others take their defaults.
  const form = useChanges({
    cashBlindMode: stored.cashBlindMode,
    cashReportConfig: { ...DEFAULT_SECTIONS, ...stored.cashReportConfig },
  });
  // A toggle passes on all the sections with one replaced, so the change covers the whole report
  // object and not just the one field.
  const { cashBlindMode, cashReportConfig: sections } = form.values;
  const categories = useRequest(IpcChannel.CASH_CATEGORY_LIST, []);
  const [typedCategory, setTypedCategory] = useState('');

  /** Adds the category that staff have typed, if any. Returns false if this fails. */
  async function addCategory(): Promise<boolean> {
    const name = typedCategory.trim();
    if (!name) return true;
    // Empty the field before the request, so that pressing Enter twice doesn't add the category twice.
    setTypedCategory('');
    if (!(await orToast(invoke(IpcChannel.CASH_CATEGORY_CREATE, { name }), 'Erro ao criar categoria'))) {
      // Puts the name back unless the field has been filled again during the request. If "Vale"
      // fails, an empty field shows "Vale" again, but a newly typed "Frete" stays.
      setTypedCategory((typedSince) => typedSince || name);
      return false;
    }
    toast.success('Categoria de caixa adicionada com sucesso!');
    await categories.reload();
    return true;
  }

  async function save() {
    // An empty field counts as success, so saving goes on. If the category can't be created, the
    // settings aren't sent either.
    if (!(await addCategory())) return;
    const request = invoke(IpcChannel.CASH_SAVE_SETTINGS, form.changes);
    if (!(await orToast(request, 'Erro ao salvar configurações'))) return;
    toast.success('Configurações salvas!');
    await onSaved();
    // Comes after the reload, so that the new stored values are there once the changes are
    // dropped. In the other order the old values could show for a moment.
    form.dropSaved();
  }

  return (
    <div className="@container">
      <div className="grid items-start gap-5 @4xl:grid-cols-2">
        <CashCategories request={categories} typed={typedCategory} onType={setTypedCategory} onAdd={addCategory} />
        <div className="space-y-5">
          <Card title="Fechamento de Caixa" description="Regras de conferência e modo de operação.">
            <ToggleRow
              label="Modo Cego no Fechamento"
              sublabel={
                cashBlindMode
                  ? 'Ativado — Operador não vê valores esperados. Resumo oculto após fechar.'
                  : 'Desativado — Valores esperados e resumo completo são exibidos ao operador.'
              }
              checked={cashBlindMode}
              onChange={(isBlind) => form.change({ cashBlindMode: isBlind })}
            />
          </Card>
          <Card title="Relatório de Fechamento" description="O tamanho do cupom segue a impressora configurada.">
            <div className="space-y-2">
              {SECTIONS.map(({ key, ...row }) => (
                <ToggleRow
                  key={key}
                  {...row}
                  checked={sections[key]}
                  onChange={(isShown) => form.change({ cashReportConfig: { ...sections, [key]: isShown } })}
                />
              ))}
            </div>
          </Card>
        </div>
      </div>
      <SaveBar hasChanged={form.hasChanged} onClick={save}>
        Salvar Configurações
      </SaveBar>
    </div>
  );
}
