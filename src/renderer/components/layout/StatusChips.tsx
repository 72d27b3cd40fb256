import { cn } from '@renderer/lib/cn';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { TINTS, type Tone, Tooltip } from '@renderer/ui';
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
  if (!onClick) return <span className={look}>{content}</span>;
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

interface StatusChipsProps {
  isBotActive: boolean;
  printer: ReturnType<typeof usePrinter>;
  /** Undefined while nobody has read it. */
  isDigitalMenuActive: boolean | undefined;
  onOpenStore: (store: StoreName) => void;
}

/** How the printer and each way of selling stand, in words and colour. */
export function StatusChips({ isBotActive, printer, isDigitalMenuActive, onOpenStore }: StatusChipsProps) {
  return (
    <>
      <Chip icon={Bot} tone={isBotActive ? 'success' : 'neutral'} text={isBotActive ? 'Bot Ativo' : 'Bot Inativo'} />
      <Chip
        {...describePrinter(printer)}
        icon={Printer}
        pulse={printer.connecting}
        onClick={() => void printer.reconnect()}
      />
      <Chip {...useIfoodLook()} icon={ShoppingBag} onClick={() => onOpenStore('ifood')} />
      <Chip {...describeDigitalMenu(isDigitalMenuActive)} icon={BookOpen} onClick={() => onOpenStore('digital_menu')} />
      <Chip {...useNineFoodLook()} icon={Store} onClick={() => onOpenStore('ninefood')} />
      <DisputesChip />
    </>
  );
}

type Look = Pick<ChipProps, 'tone' | 'text' | 'tooltip'>;

const describePrinter = ({ online, connecting }: { online: boolean; connecting: boolean }): Look => ({
  tone: online ? 'success' : 'danger',
  text: connecting ? 'Conectando...' : online ? 'Impressora ON' : 'Impressora OFF',
  tooltip: online ? 'Impressora Online' : 'Impressora Offline - Clique para reconectar',
});

function describeDigitalMenu(isActive: boolean | undefined): Look {
  if (isActive === undefined) return { tone: 'neutral', text: 'Cardápio OFF', tooltip: 'Cardápio Offline' };
  return isActive
    ? { tone: 'success', text: 'Cardápio ON', tooltip: 'Cardápio Online (Clique para desconectar)' }
    : { tone: 'warning', text: 'Cardápio Pausado', tooltip: 'Cardápio Pausado (Clique para conectar)' };
}

function useIfoodLook(): Look {
  const status = useIfoodStore((state) => state.connectionStatus);
  if (!status?.connected) return { tone: 'neutral', text: 'iFood OFF', tooltip: 'iFood Não Conectado' };
  return status.settings.pollingPaused
    ? { tone: 'warning', text: 'iFood Pausado', tooltip: 'iFood Pausado (Clique para conectar)' }
    : { tone: 'success', text: 'iFood ON', tooltip: 'iFood Online (Clique para desconectar)' };
}

function useNineFoodLook(): Look {
  const { connectionStatus, merchantStatus } = useNineFoodStore();
  if (!connectionStatus?.connected) return { tone: 'neutral', text: '99Food OFF', tooltip: '99Food Não Conectado' };
  return merchantStatus === 'open'
    ? { tone: 'success', text: '99Food ON', tooltip: '99Food Aberto (Clique para fechar)' }
    : { tone: 'warning', text: '99Food OFF', tooltip: '99Food Fechado (Clique para abrir)' };
}

function DisputesChip() {
  const { pendingDisputesCount: pending, resolvedUnreadCount: settled } = useIfoodStore();
  const navigate = useNavigate();
  if (pending + settled === 0) return null;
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
