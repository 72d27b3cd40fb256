import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Card, Loaded, toast } from '@renderer/ui';
import type { CashSettings } from '@shared/channels/cash';
import { type CashReportConfig, DEFAULT_CASH_REPORT_CONFIG as DEFAULT_SECTIONS } from '@shared/schemas/cash';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { CashCategories } from './CashCategories';
import { SaveBar } from './SaveBar';

export default function CashSettingsTab() {
  // Settings that couldn't be read must not look like the usual ones: the next save would replace them.
  const settings = useRequest(IpcChannel.CASH_GET_SETTINGS, []);
  return <Loaded request={settings}>{(stored) => <CashSettingsForm stored={stored} />}</Loaded>;
}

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

function CashSettingsForm({ stored }: { stored: CashSettings }) {
  const { invoke } = useIpc();
  const [cashBlindMode, setCashBlindMode] = useState(stored.cashBlindMode);
  const [sections, setSections] = useState({ ...DEFAULT_SECTIONS, ...stored.cashReportConfig });

  async function save() {
    const request = invoke(IpcChannel.CASH_SAVE_SETTINGS, { cashBlindMode, cashReportConfig: sections });
    if (await orToast(request, 'Erro ao salvar configurações')) toast.success('Configurações salvas!');
  }

  return (
    <div className="@container">
      <div className="grid items-start gap-5 @4xl:grid-cols-2">
        <CashCategories />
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
              onChange={setCashBlindMode}
            />
          </Card>
          <Card title="Relatório de Fechamento" description="O tamanho do cupom segue a impressora configurada.">
            <div className="space-y-2">
              {SECTIONS.map(({ key, ...row }) => (
                <ToggleRow
                  key={key}
                  {...row}
                  checked={sections[key]}
                  onChange={(isShown) => setSections((last) => ({ ...last, [key]: isShown }))}
                />
              ))}
            </div>
          </Card>
        </div>
      </div>
      <SaveBar onClick={save}>Salvar Configurações</SaveBar>
    </div>
  );
}
