import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function IAWhatsAppTab() {
  return <NotBuiltYet area="WhatsApp" />;
}
