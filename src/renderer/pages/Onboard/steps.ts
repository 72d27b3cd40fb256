import {
  Bike,
  Clock,
  type LucideIcon,
  MessageCircle,
  PartyPopper,
  Store,
  UserRound,
  UtensilsCrossed,
} from 'lucide-react';

export type StepName = 'account' | 'restaurant' | 'hours' | 'whatsapp' | 'menu' | 'ifood' | 'done';

export const STEPS: { name: StepName; title: string; icon: LucideIcon }[] = [
  { name: 'account', title: 'Bem Vindo ao ZarnFood!', icon: UserRound },
  { name: 'restaurant', title: 'Configure seu Restaurante', icon: Store },
  { name: 'hours', title: 'Horário de Funcionamento', icon: Clock },
  { name: 'whatsapp', title: 'Conecte seu Whatsapp', icon: MessageCircle },
  { name: 'menu', title: 'Importe seu Cardápio', icon: UtensilsCrossed },
  { name: 'ifood', title: 'Ativação iFood', icon: Bike },
  { name: 'done', title: 'Concluir', icon: PartyPopper },
];
