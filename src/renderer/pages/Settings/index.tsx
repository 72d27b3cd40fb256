import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function SettingsPage() {
  return <NotBuiltYet area="Configurações" />;
}
