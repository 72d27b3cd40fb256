import { PartnerClock } from '@main/utils/clock';
import type { Dispute } from '@shared/channels/disputes';
import { parseUtc } from '@shared/utils/dates';

/** The clock of iFood's server, which sets the deadlines for disputes. 99Food sets none. */
export const ifoodClock = new PartnerClock();

/**
 * Converts the dispute's deadline from iFood's clock to this computer's. So the countdown is right even if this
 * computer's clock is wrong.
 */
export function withLocalDeadline<Disputed extends Pick<Dispute, 'expiresAt'>>(dispute: Disputed): Disputed {
  const deadline = parseUtc(dispute.expiresAt ?? '');
  if (Number.isNaN(deadline.getTime())) return dispute;
  return { ...dispute, expiresAt: ifoodClock.toThisComputersTime(deadline).toISOString() };
}
