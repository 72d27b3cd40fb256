/*
 * Turns the state of several services into a row of coloured chips. For each service, a function
 * or hook picks the tone, text and tooltip, and the shared chip component draws them. The data
 * comes partly from props, partly from the iFood and 99Food stores and partly from an IPC request.
 * Whether a chip is a button depends only on whether it receives a click handler.
 */
import { cn } from '@renderer/lib/cn';
import { useRequest } from '@renderer/lib/useRequest';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { TINTS, type Tone, Tooltip } from '@renderer/ui';
import type { Channels } from '@shared/channels';
import { IpcChannel } from '@shared/types/ipc.types';
import { BookOpen, Bot, type LucideIcon, Printer, Scale, ShoppingBag, Store } from 'lucide-react';
import { useNavigate } from 'react-router';

import type { StoreName } from './StorePopup';
import type { usePrinter } from './usePrinter';

interface ChipProps {
  icon: LucideIcon;
  tone: Tone;
  text: string;
  tooltip?: string;
  pulse?: boolean;
  onClick?: () => void;
}

/**
 * With `onClick` it renders a button, otherwise a plain `span`. The `span` shows the tooltip
 * through the browser's `title`, the button through the `Tooltip` component, and a button without
 * a text for it gets no wrapper.
 */
function Chip({ icon: Icon, tone, text, tooltip, pulse, onClick }: ChipProps) {
  const look = cn(
    'tinted inline-flex h-9 shrink-0 items-center gap-2 rounded-full border px-3 text-sm font-semibold whitespace-nowrap',
    TINTS[tone],
  );
  const content = (
    <>
      <Icon aria-hidden className={cn('size-4 shrink-0', pulse && 'animate-pulse')} />
      {text}
    </>
  );
  if (!onClick) {
    return (
      <span title={tooltip} className={look}>
        {content}
      </span>
    );
  }
  const button = (
    <button type="button" onClick={onClick} className={cn(look, 'touch-area transition-[filter] hover:brightness-95')}>
      {content}
    </button>
  );
  return tooltip ? (
    <Tooltip label={tooltip} side="bottom">
      {button}
    </Tooltip>
  ) : (
    button
  );
}

type DigitalMenuStatus = ReturnType<Channels['digitalMenu:getStatus']>;

export interface StatusChipsProps {
  aiEnabled: boolean;
  printer: ReturnType<typeof usePrinter>;
  /** The status of the web menu. Undefined until it is loaded. */
  digitalMenu: DigitalMenuStatus | undefined;
  /**
   * Opens the dialog of a sales channel. Without this function, the chips only show the status and can't be pressed.
   */
  onOpenStore?: (store: StoreName) => void;
}

/** Small coloured labels with the status of the AI attendant, the printer and each sales channel. */
export function StatusChips({ aiEnabled, printer, digitalMenu, onOpenStore }: StatusChipsProps) {
  // Gives `undefined` when `onOpenStore` is missing, not a function that does nothing. The chip
  // relies on this to become a `span`.
  const open = (store: StoreName) => onOpenStore && (() => onOpenStore(store));
  // The hooks called in this JSX must run on each render, so don't put those chips behind a
  // condition.
  return (
    <>
      <Chip {...useBotLook(aiEnabled)} icon={Bot} />
      <Chip
        {...describePrinter(printer)}
        icon={Printer}
        pulse={printer.connecting}
        onClick={onOpenStore && (() => void printer.reconnect())}
      />
      <Chip {...useIfoodLook()} icon={ShoppingBag} onClick={open('ifood')} />
      <Chip {...describeDigitalMenu(digitalMenu)} icon={BookOpen} onClick={open('digital_menu')} />
      <Chip {...useNineFoodLook()} icon={Store} onClick={open('ninefood')} />
      <DisputesChip />
    </>
  );
}

type Look = Pick<ChipProps, 'tone' | 'text' | 'tooltip'>;

/**
 * Returns the colour and texts of the AI attendant's status chip. It only shows as active while WhatsApp is connected.
 */
function useBotLook(aiEnabled: boolean): Look {
  // Requested even if the attendant is switched off, because React needs the same hooks on each
  // render.
  const whatsapp = useRequest(IpcChannel.ZARNZAP_GET_SESSION_STATUS, [], {
    reloadOn: ['zarnzap:connected'],
    every: 30_000,
  });
  if (!aiEnabled) {
    const tooltip = 'Desligado: ligue "Garçom Virtual" na Configuração Rápida';
    return { tone: 'neutral', text: 'Bot Inativo', tooltip };
  }
  // Until the first answer arrives, `data` has no status, so the chip is grey, as if WhatsApp were
  // disconnected.
  return whatsapp.data?.status === 'CONNECTED'
    ? { tone: 'success', text: 'Bot Ativo', tooltip: 'Respondendo clientes no WhatsApp' }
    : { tone: 'neutral', text: 'Bot Inativo', tooltip: 'WhatsApp desconectado: conecte em Configurações > WhatsApp' };
}

/**
 * `connecting` changes only the text. An offline printer that is reconnecting reads
 * "Conectando..." but stays red and keeps the offline tooltip.
 */
const describePrinter = ({ online, connecting }: { online: boolean; connecting: boolean }): Look => ({
  tone: online ? 'success' : 'danger',
  text: connecting ? 'Conectando...' : online ? 'Impressora ON' : 'Impressora OFF',
  tooltip: online ? 'Impressora Online' : 'Impressora Offline - Clique para reconectar',
});

function describeDigitalMenu(status: DigitalMenuStatus | undefined): Look {
  if (!status) return { tone: 'neutral', text: 'Cardápio OFF', tooltip: 'Cardápio Offline' };
  // Checked before the connection, so a paused menu shows as paused whether or not it is
  // connected.
  if (!status.active) {
    return { tone: 'warning', text: 'Cardápio Pausado', tooltip: 'Cardápio Pausado (Clique para conectar)' };
  }
  return status.connected
    ? { tone: 'success', text: 'Cardápio ON', tooltip: 'Cardápio Online (Clique para desconectar)' }
    : { tone: 'neutral', text: 'Cardápio OFF', tooltip: 'Cardápio Não Conectado' };
}

const ELSEWHERE = 'Conectado em outro computador';

function useIfoodLook(): Look {
  const status = useIfoodStore((state) => state.connectionStatus);
  // Takes precedence over `connected`, so that the tooltip names the other computer as the reason.
  if (status?.pairedElsewhere) return { tone: 'neutral', text: 'iFood OFF', tooltip: ELSEWHERE };
  // Also covers a status that isn't loaded yet. Past this line the status exists, so its settings
  // can be read without `?.`.
  if (!status?.connected) return { tone: 'neutral', text: 'iFood OFF', tooltip: 'iFood Não Conectado' };
  return status.settings.pollingPaused
    ? { tone: 'warning', text: 'iFood Pausado', tooltip: 'iFood Pausado (Clique para conectar)' }
    : { tone: 'success', text: 'iFood ON', tooltip: 'iFood Online (Clique para desconectar)' };
}

/**
 * A shop that is connected but closed and one that isn't connected both read "99Food OFF"; the
 * tone and the tooltip tell them apart. Each merchant status other than `open`, even a missing
 * one, counts as closed.
 */
function useNineFoodLook(): Look {
  const { connectionStatus, merchantStatus } = useNineFoodStore();
  if (connectionStatus?.pairedElsewhere) return { tone: 'neutral', text: '99Food OFF', tooltip: ELSEWHERE };
  if (!connectionStatus?.connected) return { tone: 'neutral', text: '99Food OFF', tooltip: '99Food Não Conectado' };
  return merchantStatus === 'open'
    ? { tone: 'success', text: '99Food ON', tooltip: '99Food Aberto (Clique para fechar)' }
    : { tone: 'warning', text: '99Food OFF', tooltip: '99Food Fechado (Clique para abrir)' };
}

/**
 * Shows up only when there is a dispute to look at. It navigates by itself, so it doesn't need
 * `onOpenStore`.
 */
function DisputesChip() {
  const { pendingDisputesCount: pending, resolvedUnreadCount: settled } = useIfoodStore();
  const navigate = useNavigate();
  // Has to come after both hooks, since React doesn't allow an early return to skip them.
  if (pending + settled === 0) return null;
  // Pending disputes hide the settled ones instead of being added to them: 2 pending and 3 settled
  // give "2 pendentes" in red. With none pending and 1 settled, the chip reads "1 resolvida" in
  // green, without the plural "s".
  const [count, word] = pending > 0 ? [pending, 'pendente'] : [settled, 'resolvida'];
  return (
    <Chip
      icon={Scale}
      pulse
      tone={pending > 0 ? 'danger' : 'success'}
      text={`${count} ${word}${count > 1 ? 's' : ''}`}
      onClick={() => void navigate('/disputes')}
    />
  );
}
