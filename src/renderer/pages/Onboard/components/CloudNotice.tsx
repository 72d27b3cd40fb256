import { Notice } from '@renderer/ui';
import type { CloudLink } from '@shared/channels/auth';

/** Says that the owner's account only works on this computer for now, and why. */
export function CloudNotice({ link }: { link: CloudLink }) {
  if (link === 'connected') return null;
  return link === 'offline' ? (
    <Notice tone="warning" title="Por enquanto, sua conta funciona só neste computador" className="mb-6">
      A nuvem não respondeu. A conta será conectada quando você entrar no sistema com internet.
    </Notice>
  ) : (
    <Notice tone="warning" title="O cardápio guardado na nuvem não pôde ser lido" className="mb-6">
      Continue com os dados do restaurante. Para que aquele cardápio não se perca, sua conta funciona só neste
      computador por enquanto.
    </Notice>
  );
}
