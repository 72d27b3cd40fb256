import { PartnerClock } from '@main/utils/clock';
import type { Dispute } from '@shared/channels/disputes';
import { parseUtc } from '@shared/utils/dates';

/** iFood's: the only marketplace that sets the restaurant a time to answer. */
export const ifoodClock = new PartnerClock();

/** The deadline as this computer's clock will show it: nine minutes are nine minutes, however wrong that one is. */
export function withLocalDeadline<Disputed extends Pick<Dispute, 'expiresAt'>>(dispute: Disputed): Disputed {
  const deadline = parseUtc(dispute.expiresAt ?? '');
  if (Number.isNaN(deadline.getTime())) return dispute;
  return { ...dispute, expiresAt: ifoodClock.toLocal(deadline).toISOString() };
}
