import { EmptyState } from '@renderer/ui';
import { Wallet } from 'lucide-react';

export const NoSessionSelected = () => (
  <EmptyState
    icon={Wallet}
    title="Selecione uma Sessão"
    description="Escolha um caixa na lista lateral para ver os detalhes e realizar a conferência."
  />
);
