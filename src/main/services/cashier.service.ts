/*
 * Keeps the register's books in two tables: a session row holds the state and the counted sums,
 * and movement rows log what happened to the money. `openSession` starts a session, `addMovement`
 * and `bookRefund` add movements to the open one, `closeSession` stores the counted sums beside
 * the expected ones, and `reconcileSession` accepts only a closed session. The open session isn't
 * cached but read from the database, so opening, adding and closing check it and write in one
 * transaction. The functions `addMovement` and `updateSession` below the class write rows without
 * checks, so the methods must validate first.
 */
import { db, transaction } from '@main/db';
import { readSetting } from '@main/db/settings';
import { Refusal } from '@main/utils/errors';
import { readInput } from '@main/utils/read-input';
import { type CashCategory, type CashSettings, type SessionOrder, type StaffMember } from '@shared/channels/cash';
import { cashCategories, cashMovements, cashSessions, customers, orders, waiters } from '@shared/db/schema';
import {
  cashMovement,
  type CashMovementRequest,
  confirmedMoney,
  countedMoney,
  type MovementCancellation,
  movementCancellation,
  newCashCategory,
  sessionsShown,
} from '@shared/schemas/cash';
import { reais } from '@shared/schemas/fields';
import type { CashMovement, CashSession } from '@shared/types/records';
import type { StaffRole } from '@shared/types/values';
import type { Changes } from '@shared/utils/changes';
import { formatMoney, roundToCents, sumMoney } from '@shared/utils/money';
import { totalMinusPaidOnline } from '@shared/utils/order-totals';
import { paymentMethodLabel } from '@shared/utils/payment-methods';
import { and, asc, desc, eq, getTableColumns, inArray } from 'drizzle-orm';
import type { z } from 'zod';

import { guessGuard } from './auth/guess-guard';
import { findSession, getSessionTotals, salesOf } from './cash/session-totals';
import { statements } from './cash/statements';
import { changeSetting } from './configuration.service';
import { isReceived } from './finance/sales';
import { loggerService } from './logger.service';
import { notificationsService } from './notification.service';
import { createdAt } from './orders/created-at';
import { customerName } from './orders/customer-name';
import { printerService } from './printer.service';

/**
 * Orders from these sources may open the register by themselves. Any other source is refused while
 * it is closed.
 */
const OPENS_REGISTER = ['ifood', 'whatsapp'];

/**
 * Manages the cash register's sessions. A session lasts from opening the register to counting the money, and a manager
 * confirms the sums afterwards.
 */
export class CashierService {
  readonly getSessionTotals = getSessionTotals;

  /**
   * A missing settings row counts as cash control being off.
   */
  isCashControlEnabled(): boolean {
    return statements().findCashControl.get()?.useCashControl ?? false;
  }

  /** Returns the active team member who has this PIN and one of the roles. Throws if there is none. */
  verifyPin(pin: string, roles: StaffRole[] = ['admin', 'cashier']): Promise<StaffMember> {
    // The lookup is passed as a function, so it starts only when the guard calls it, and a wrong
    // PIN reaches the guard as a rejected promise.
    return guessGuard.attempt(() => findByPin(pin, roles));
  }

  getCurrentSession(): CashSession | undefined {
    return statements().findOpenSession.get();
  }

  /**
   * Returns undefined if cash control is off, so callers must accept an order without a session.
   * With the register closed, 'ifood' opens a session as "Auto: ifood", while a source outside the
   * list gets a refusal with the code `register_closed`.
   */
  ensureOpenSession(source: string): CashSession | undefined {
    if (!this.isCashControlEnabled()) return undefined;
    const session = this.getCurrentSession();
    if (session) return session;
    if (!OPENS_REGISTER.includes(source)) throw new Refusal('CAIXA_FECHADO', { code: 'register_closed' });
    loggerService.info('CASHIER', `Abrindo caixa automaticamente para pedido ${source}`);
    const opened = this.openSession({ initialFloat: 0, openedBy: `Auto: ${source}` });
    // Comes after `openSession`, so a failed opening announces nothing.
    notificationsService.notifyOpenedRegister();
    return opened;
  }

  /**
   * The session and its opening movement are written together or not at all. The check for an open
   * session is inside the same transaction, which keeps a second session from being opened beside
   * the first.
   */
  openSession(opening: { initialFloat: number; openedBy: string; openedByUserId?: number }): CashSession {
    const initialFloat = readInput(reais('Saldo inicial'), opening.initialFloat);
    return transaction(() => {
      if (this.getCurrentSession()) throw new Refusal('Já existe um caixa aberto.');
      const session = db
        .insert(cashSessions)
        .values({ ...opening, initialFloat })
        .returning()
        .get();
      // This calls the function below the class, not the method of the same name, which would look
      // up the open session again.
      addMovement(session.id, {
        type: 'opening',
        amount: initialFloat,
        description: `Abertura de caixa (Saldo Inicial: ${formatMoney(initialFloat)})`,
        createdBy: opening.openedBy,
      });
      return session;
    });
  }

  /**
   * Repeating a request with the same `requestId` returns the movement that was recorded first and
   * adds nothing. That lookup comes before the check for an open session, so a repeat still
   * succeeds after the register has been closed.
   */
  addMovement(request: CashMovementRequest, createdBy: string): CashMovement {
    const movement = readInput(cashMovement, request);
    return transaction(() => {
      const recorded = movement.requestId ? findMovement(movement.requestId) : undefined;
      return recorded ?? addMovement(this.requireOpenSession().id, { ...movement, createdBy });
    });
  }

  /**
   * Acts only on a received order whose own session is already closed, and otherwise returns
   * without an error. The withdrawal goes into the session that is open now, not into the one
   * where the order was paid.
   */
  bookRefund(orderId: number, amount?: number, disputeId?: string): void {
    transaction(() => {
      // The inner join also drops orders that belong to no session.
      const paid = db
        .select({ order: orders, session: cashSessions })
        .from(orders)
        .innerJoin(cashSessions, eq(cashSessions.id, orders.cashSessionId))
        .where(and(eq(orders.id, orderId), isReceived, eq(cashSessions.status, 'closed')))
        .get();
      if (!paid) return;
      const { order, session } = paid;
      // Sessions closed by earlier versions have no stored sales. Store them now, because the refund will change an
      // order that they are computed from.
      if (!session.countedSales) updateSession(session.id, { countedSales: salesOf(session.id) });

      // With cash control off, a session that was left open gets no withdrawal either.
      const open = this.isCashControlEnabled() ? this.getCurrentSession() : undefined;
      // The refund can't exceed what the order brought in outside online payment. If that is 40,
      // an `amount` of 50 books 40, an `amount` of 15 books 15, and no `amount` books the full 40.
      const returned = Math.min(amount ?? Infinity, totalMinusPaidOnline(order));
      // If no session is open, no withdrawal is recorded: when staff open the next session, they count the cash that is
      // left after the refund.
      if (!open || returned <= 0) return;
      addMovement(open.id, {
        type: 'cashout',
        amount: returned,
        paymentMethod: order.paymentMethod,
        description: `Estorno ${paymentMethodLabel(order.paymentMethod)}: pedido #${orderId} (caixa #${session.id})`,
        orderId,
        disputeId,
        createdBy: 'Sistema',
      });
    });
  }

  /**
   * Closes the open session with the counted sums. The closing movement and the update of the
   * session share a transaction, so neither exists without the other.
   */
  closeSession(closing: z.input<typeof countedMoney> & { closedBy: string; closedByUserId?: number }): CashSession {
    const { countedCash, countedCard, countedPix, notes, sessionId } = readInput(countedMoney, closing);
    return transaction(() => {
      const { id } = this.requireOpenSession();
      // A screen that was loaded before someone else closed the register still holds the old id.
      // Without this check, its count would close the new session. If no `sessionId` is given, the
      // open session is closed unchecked.
      if (sessionId && sessionId !== id)
        throw new Refusal('Este caixa já foi fechado e outro foi aberto. Atualize a tela antes de fechar.');
      // Read before the closing movement is inserted, so that the movement can't influence the
      // expected sums.
      const { expectedCash, totalExpected } = getSessionTotals(id);
      addMovement(id, {
        type: 'closing',
        amount: countedCash,
        description: `Fechamento por ${closing.closedBy} | ${amountsText(countedCash, countedCard, countedPix)}`,
        createdBy: closing.closedBy,
      });
      // The sales are stored with the session, so that later changes to its orders can't alter
      // them. A negative `difference` means that money is missing: 100 in cash, 50 by card and 25
      // by Pix against 180 expected gives -5. Rounding comes last because subtracting decimals
      // leaves residues, such as 0.3 - 0.1 = 0.19999999999999998.
      return updateSession(id, {
        status: 'closed',
        closedAt: new Date().toISOString(),
        closedBy: closing.closedBy,
        closedByUserId: closing.closedByUserId,
        expectedCash,
        countedCash,
        countedCard,
        countedPix,
        countedSales: salesOf(id),
        difference: roundToCents(sumMoney([countedCash, countedCard, countedPix]) - totalExpected),
        notes: notes ?? '',
      });
    });
  }

  /** Stores the sums that a manager has confirmed for a closed session. */
  reconcileSession(
    reconciliation: z.input<typeof confirmedMoney> & {
      sessionId: number;
      reconciledBy: string;
      reconciledByUserId?: number;
    },
  ): CashSession {
    const { sessionId, reconciledBy, reconciledByUserId } = reconciliation;
    // Omitted notes become null rather than undefined, so that confirming again without notes
    // clears the earlier ones.
    const { finalCash, finalCard, finalPix, finalNotes = null } = readInput(confirmedMoney, reconciliation);
    return transaction(() => {
      const { session, totalExpected } = getSessionTotals(sessionId);
      // The status stays 'closed' after confirmation, so a session can be confirmed again. The new
      // sums then replace the old ones, and another 'reconcile' movement is added.
      if (session.status !== 'closed') throw new Refusal('O caixa precisa estar fechado para ser conferido.');
      const finalDifference = roundToCents(sumMoney([finalCash, finalCard, finalPix]) - totalExpected);
      addMovement(sessionId, {
        type: 'reconcile',
        amount: finalCash,
        description: `Conferência Gerencial | ${amountsText(finalCash, finalCard, finalPix)} | Dif: ${formatMoney(finalDifference)}`,
        createdBy: reconciledBy,
      });
      return updateSession(sessionId, {
        reconciledAt: new Date().toISOString(),
        reconciledBy,
        reconciledByUserId,
        finalCash,
        finalCard,
        finalPix,
        finalDifference,
        finalNotes,
      });
    });
  }

  async printSession(sessionId: number): Promise<void> {
    if (!findSession(sessionId)) throw new Refusal('Sessão não encontrada');
    const totals = getSessionTotals(sessionId);
    // The report settings are read at printing time, so an old session is printed with today's
    // layout.
    await printerService.printSessionReport(totals.session, totals, readSetting('cash_report_config'));
  }

  listSessions(limit?: number): CashSession[] {
    // The id decides the order of sessions with the same opening time. A missing `limit` also goes
    // through the schema, which settles how many rows are returned.
    return db
      .select()
      .from(cashSessions)
      .orderBy(desc(cashSessions.openedAt), desc(cashSessions.id))
      .limit(readInput(sessionsShown, limit))
      .all();
  }

  getSessionOrders(sessionId: number): SessionOrder[] {
    // The left join keeps orders without a customer in the list.
    return db
      .select({ ...getTableColumns(orders), customerName })
      .from(orders)
      .leftJoin(customers, eq(customers.id, orders.customerId))
      .where(eq(orders.cashSessionId, sessionId))
      .orderBy(desc(createdAt), desc(orders.id))
      .all();
  }

  /** Marks a movement as cancelled, so that no sum includes it. Returns the number of changed rows. */
  cancelMovement(request: MovementCancellation): number {
    const { id, reason } = readInput(movementCancellation, request);
    // Finds a row only if the movement belongs to a closed session, whose stored sums already
    // include it. An unknown id passes this check, and the update then returns 0.
    const counted = db
      .select({ id: cashSessions.id })
      .from(cashMovements)
      .innerJoin(cashSessions, eq(cashSessions.id, cashMovements.sessionId))
      .where(and(eq(cashMovements.id, id), eq(cashSessions.status, 'closed')))
      .get();
    if (counted) throw new Refusal('O caixa já foi fechado: esta movimentação não pode mais ser cancelada.');
    return db.update(cashMovements).set({ cancelled: true, cancelReason: reason }).where(eq(cashMovements.id, id)).run()
      .changes;
  }

  listCategories(): CashCategory[] {
    return db
      .select()
      .from(cashCategories)
      .where(eq(cashCategories.active, true))
      .orderBy(asc(cashCategories.id))
      .all();
  }

  createCategory(category: { name: string }): CashCategory {
    return db.insert(cashCategories).values(readInput(newCashCategory, category)).returning().get();
  }

  /** Hides a category instead of deleting it, because movements and financial records may refer to it. */
  deleteCategory(id: number): number {
    // SQLite counts matched rows, so hiding a hidden category again still returns 1.
    return db.update(cashCategories).set({ active: false }).where(eq(cashCategories.id, id)).run().changes;
  }

  getSettings(): CashSettings {
    return { cashBlindMode: readSetting('cash_blind_mode'), cashReportConfig: readSetting('cash_report_config') };
  }

  /**
   * Only the settings that are present change, and both are saved or neither. The comparison with
   * undefined lets `false` through, which switches blind mode off.
   */
  saveSettings({ cashBlindMode, cashReportConfig }: Changes<CashSettings>): void {
    transaction(() => {
      if (cashBlindMode !== undefined) changeSetting('cash_blind_mode', cashBlindMode);
      if (cashReportConfig !== undefined) {
        // Merges at the top level only: a nested object in the change replaces the stored one
        // completely.
        changeSetting('cash_report_config', { ...readSetting('cash_report_config'), ...cashReportConfig });
      }
    });
  }

  private requireOpenSession(): CashSession {
    const session = this.getCurrentSession();
    if (!session) throw new Refusal('Nenhum caixa aberto.');
    return session;
  }
}

/**
 * Stored hashes can't be searched by PIN, so the candidates are compared one by one. If two of
 * them share a PIN, the one with the lower id is returned.
 */
async function findByPin(pin: string, roles: StaffRole[]): Promise<StaffMember> {
  const { compare } = await import('bcrypt');
  const candidates = db
    .select()
    .from(waiters)
    .where(and(eq(waiters.active, true), inArray(waiters.role, roles)))
    .orderBy(asc(waiters.id))
    .all();
  for (const { id, name, role, pin: hash } of candidates) {
    // bcrypt rejects values that aren't strings. The conversion turns a missing PIN into a wrong
    // one and accepts the number 1234 as '1234'. The hash is left out of the result.
    if (await compare(String(pin ?? ''), hash)) return { id, name, role };
  }
  throw new Refusal('PIN inválido');
}

/**
 * Cancelled movements are found too, so repeating a cancelled request doesn't book it again.
 */
const findMovement = (requestId: string): CashMovement | undefined =>
  db.select().from(cashMovements).where(eq(cashMovements.requestId, requestId)).get();

const addMovement = (sessionId: number, movement: Omit<typeof cashMovements.$inferInsert, 'sessionId'>): CashMovement =>
  db
    .insert(cashMovements)
    .values({ sessionId, ...movement })
    .returning()
    .get();

/**
 * Drizzle skips undefined values and leaves their columns unchanged, whereas null is written.
 */
const updateSession = (id: number, changes: Partial<CashSession>): CashSession =>
  db.update(cashSessions).set(changes).where(eq(cashSessions.id, id)).returning().get();

const amountsText = (cash: number, card: number, pix: number): string =>
  `Din: ${formatMoney(cash)} | Car: ${formatMoney(card)} | Pix: ${formatMoney(pix)}`;

export const cashierService = new CashierService();
