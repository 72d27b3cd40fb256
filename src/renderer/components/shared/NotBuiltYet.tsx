import { EmptyState } from '@renderer/ui';
import { Hammer } from 'lucide-react';

/** Holds the place of an area that isn't built yet: `<NotBuiltYet area="Estoque" />` */
export function NotBuiltYet({ area }: { area: string }) {
  return <EmptyState icon={Hammer} title={area} description="Esta área ainda não está disponível nesta versão." />;
}
