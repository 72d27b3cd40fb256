import type { waiters } from '../db/schema';
import type { NewTeamMember, TeamMemberChange } from '../schemas/team';
import type { Outcome } from '../types/outcome';

/** A team member, who signs in with a PIN. The PIN is left out, so that no screen ever gets it. */
export type TeamMember = Omit<typeof waiters.$inferSelect, 'pin'>;

export interface ComandaChannels {
  'comanda:start': () => Outcome;
  'comanda:stop': () => Outcome;
  'comanda:getConfig': () => { active: boolean; port: number; ip: string; url: string; caPath: string };
  'comanda:listWaiters': () => TeamMember[];
  'comanda:addWaiter': (member: NewTeamMember) => Outcome<{ id: number }>;
  /** Deletes a team member. A member who has taken orders can't be deleted, only set inactive. */
  'comanda:removeWaiter': (id: number) => Outcome;
  /** Changes a team member. If no new PIN is sent, the old one stays valid. */
  'comanda:updateWaiter': (change: TeamMemberChange) => Outcome;
}

export interface ComandaEvents {
  'team:updated': null;
  /** A waiter tells the counter that a table wants its bill. */
  'comanda:bill_request': { tableNumber: number; waiterName: string };
}
