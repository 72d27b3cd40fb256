/*
 * Shows a popover with one switch for each quick setting. The state and the function that changes
 * it come in as props, so this component stores nothing itself.
 */
import { ToggleRow } from '@renderer/components/shared/ToggleRow';
import { IconButton, Popover } from '@renderer/ui';
import { SlidersHorizontal } from 'lucide-react';

import type { QuickConfig, useQuickConfig } from './useQuickConfig';

/**
 * The array's order is the order on screen. Typing `key` as `keyof QuickConfig` makes the compiler
 * reject a switch for a setting that doesn't exist.
 */
const SWITCHES: { key: keyof QuickConfig; title: string; caption: string }[] = [
  { key: 'aiEnabled', title: 'Garçom Virtual', caption: 'Respostas automáticas no WhatsApp' },
  { key: 'autoConfirm', title: 'Auto-confirmar Pedidos', caption: 'Aceita automaticamente' },
  { key: 'autoPrint', title: 'Imprimir pedidos', caption: 'Imprime o cupom completo' },
  { key: 'autoPrintKitchen', title: 'Imprimir cozinha', caption: 'Imprime a via da cozinha' },
];

/**
 * Takes the result of `useQuickConfig` from its parent instead of calling the hook, so the parent
 * can use the same state elsewhere.
 */
export function QuickConfigButton({ quickConfig, toggleSetting }: ReturnType<typeof useQuickConfig>) {
  return (
    <Popover
      title="Configuração Rápida"
      className="w-104"
      trigger={
        <IconButton icon={SlidersHorizontal} label="Configuração Rápida" className="data-popup-open:bg-brand/10" />
      }
    >
      <div className="flex flex-col gap-2">
        {SWITCHES.map(({ key, title, caption }) => (
          <ToggleRow
            key={key}
            wholeRow
            label={title}
            sublabel={caption}
            checked={quickConfig[key]}
            onChange={() => void toggleSetting(key)}
          />
        ))}
      </div>
    </Popover>
  );
}
