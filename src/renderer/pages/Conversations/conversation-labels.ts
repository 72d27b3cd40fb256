import { parseDbDate } from '@renderer/lib/format';
import type { Tone } from '@renderer/ui';
import type { ConversationEntry, ConversationFilter } from '@shared/channels/conversations';
import { mentions, phoneMentions, searchedPhone } from '@shared/utils/search';
import { formatDistance } from 'date-fns/formatDistance';
import { ptBR } from 'date-fns/locale/pt-BR';
import { Bot, Check, Hand, type LucideIcon, MessageCircle, UserRound } from 'lucide-react';

interface StatusLook {
  badge: string;
  tone: Tone;
  icon: LucideIcon;
  /** For those who can't see the icon. */
  meaning: string;
  /** The class that colours the customer's picture. */
  avatar: string;
}

const STATUS_LOOKS: Readonly<Record<ConversationEntry['status'], StatusLook>> = {
  bot: { badge: '🤖 Bot', tone: 'info', icon: Bot, meaning: 'O robô atende', avatar: 'tint-success' },
  active: {
    badge: '👤 Em atendimento',
    tone: 'warning',
    icon: UserRound,
    meaning: 'Uma pessoa atende',
    avatar: 'tint-warning',
  },
  transferred: {
    badge: '🙋 Aguardando',
    tone: 'danger',
    icon: Hand,
    meaning: 'Espera por uma pessoa',
    avatar: 'tint-warning',
  },
  resolved: { badge: '✅ Resolvido', tone: 'success', icon: Check, meaning: 'Resolvida', avatar: 'tint-muted' },
};

const OPEN: StatusLook = {
  badge: '💬 Em aberto',
  tone: 'neutral',
  icon: MessageCircle,
  meaning: 'Em aberto',
  avatar: 'tint-success',
};

/** Without the virtual waiter, what nobody has taken over is open. */
export const lookOf = (status: ConversationEntry['status'], hasWaiter: boolean): StatusLook =>
  status === 'bot' && !hasWaiter ? OPEN : STATUS_LOOKS[status];

export const CONVERSATION_FILTERS: readonly { value: ConversationFilter; label: string }[] = [
  { value: 'all', label: 'Todas' },
  { value: 'bot', label: 'Bot' },
  { value: 'human', label: 'Humano' },
  { value: 'unread', label: 'Não lidas' },
  { value: 'resolved', label: 'Resolvidas' },
];

const PASSES: Record<ConversationFilter, (conversation: ConversationEntry) => boolean> = {
  all: () => true,
  bot: ({ status }) => status === 'bot',
  human: ({ status }) => status === 'active' || status === 'transferred',
  unread: ({ unreadCount }) => unreadCount > 0,
  resolved: ({ status }) => status === 'resolved',
};

export const nameOf = ({ customerName }: ConversationEntry): string => customerName || 'Cliente';

/** Of those that are here already: the back end finds the others in the same way. */
export function findConversations(
  conversations: ConversationEntry[],
  search: string,
  filter: ConversationFilter,
): ConversationEntry[] {
  const phone = searchedPhone(search);
  return conversations.filter(
    (conversation) =>
      PASSES[filter](conversation) &&
      (mentions(nameOf(conversation), search) || (phone && phoneMentions(conversation.customerPhone ?? '', phone))),
  );
}

/** "há cerca de 2 horas" */
export function formatAge(lastMessageAt: string | null, now: Date): string {
  if (!lastMessageAt) return 'Sem data';
  const date = parseDbDate(lastMessageAt);
  if (!date) return 'Data inválida';
  // The clock on the screen stands still between two draws.
  return formatDistance(date, Math.max(now.getTime(), date.getTime()), { locale: ptBR, addSuffix: true });
}
