import { EmptyState } from '@renderer/ui';
import { Wallet } from 'lucide-react';

/** Shown instead of a cash session's details until one is selected. */
export const NoSessionSelected = () => (
  <EmptyState
    icon={Wallet}
    title="Selecione uma Sessão"
    description="Escolha um caixa na lista lateral para ver os detalhes e realizar a conferência."
  />
);
