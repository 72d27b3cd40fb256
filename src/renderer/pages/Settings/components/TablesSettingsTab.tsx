import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function TablesSettingsTab() {
  return <NotBuiltYet area="Mesas" />;
}
