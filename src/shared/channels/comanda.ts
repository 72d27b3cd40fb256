import type { waiters } from '../db/schema';
import type { NewTeamMember, TeamMemberChange } from '../schemas/team';
import type { Outcome } from '../types/outcome';

/** Whoever signs in with a PIN. Nobody is ever shown the PIN, nor what is stored of it. */
export type TeamMember = Omit<typeof waiters.$inferSelect, 'pin'>;

export interface ComandaChannels {
  'comanda:start': () => Outcome;
  'comanda:stop': () => Outcome;
  'comanda:getConfig': () => { active: boolean; port: number; ip: string; url: string; caPath: string };
  'comanda:listWaiters': () => TeamMember[];
  'comanda:addWaiter': (member: NewTeamMember) => Outcome<{ id: number }>;
  /** Refused for somebody who has taken orders: they can only be made inactive. */
  'comanda:removeWaiter': (id: number) => Outcome;
  /** Without a new PIN the old one stays. */
  'comanda:updateWaiter': (change: TeamMemberChange) => Outcome;
}

export interface ComandaEvents {
  'team:updated': null;
  /** A waiter asks at the counter for a table's bill. */
  'comanda:bill_request': { tableNumber: number; waiterName: string };
}
