import { NotBuiltYet } from '@renderer/components/shared/NotBuiltYet';

export default function ConversationsPage() {
  return <NotBuiltYet area="WhatsApp" />;
}
