/*
 * Keeps the staff accounts in the `waiters` table. New and changed members go through `readInput`
 * with their schema first, and a PIN is stored only as a bcrypt hash. Each write is followed by a
 * `team:updated` announcement, which is sent only if the database call hasn't thrown.
 */
import { db } from '@main/db';
import { announce } from '@main/events';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import type { TeamMember } from '@shared/channels/comanda';
import { orders, waiters } from '@shared/db/schema';
import { type NewTeamMember, newTeamMember, type TeamMemberChange, teamMemberChange } from '@shared/schemas/team';
import bcrypt from 'bcrypt';
import { asc, eq, getTableColumns } from 'drizzle-orm';

import { PASSWORD_COST } from './auth/cloud-sign-in';

/**
 * Leaves out `pin`, so that a list of the staff doesn't carry the PIN hashes.
 */
const { pin: _pin, ...PUBLIC_COLUMNS } = getTableColumns(waiters);

/** The staff who sign in with a PIN: waiters, cashiers and managers. */
export class TeamService {
  list(): TeamMember[] {
    return db.select(PUBLIC_COLUMNS).from(waiters).orderBy(asc(waiters.id)).all();
  }

  async add(request: NewTeamMember): Promise<{ id: number }> {
    const { pin, ...member } = readInput(newTeamMember, request);
    const hash = await bcrypt.hash(pin, PASSWORD_COST);
    const added = db
      .insert(waiters)
      .values({ ...member, pin: hash })
      .returning({ id: waiters.id })
      .get();
    announce('team:updated', null);
    return added;
  }

  async change(request: TeamMemberChange): Promise<void> {
    const { id, data } = readInput(teamMemberChange, request);
    const { pin, ...member } = data;
    // Without a new PIN the hash is undefined. Drizzle leaves undefined values out of the UPDATE,
    // so the old PIN remains valid.
    const hash = pin ? await bcrypt.hash(pin, PASSWORD_COST) : undefined;
    db.update(waiters)
      .set({ ...member, pin: hash, updatedAt: new Date().toISOString() })
      .where(eq(waiters.id, id))
      .run();
    announce('team:updated', null);
  }

  remove(id: number): void {
    // A single order is enough to refuse the removal, hence the limit of 1.
    const order = db.select({ id: orders.id }).from(orders).where(eq(orders.waiterId, id)).limit(1).get();
    if (order)
      throw new Refusal('Esta pessoa já lançou pedidos. Em vez de remover, mude o status dela para "Inativo".');
    db.delete(waiters).where(eq(waiters.id, id)).run();
    announce('team:updated', null);
  }
}

export const teamService = new TeamService();
