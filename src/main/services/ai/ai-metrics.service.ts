/*
 * Records the token usage of a completion in two tables: one row per request and a running sum per
 * calendar month. `AiService.ask` calls it with the id of the chat's session as soon as the model
 * has answered.
 */
import { db, transaction } from '@main/db';
import { aiMonthlyStats, aiUsageLogs } from '@shared/db/schema';
import { and, eq, sql } from 'drizzle-orm';

import { loggerService } from '../logger.service';

export interface AiCompletion {
  text: string;
  model?: string;
  usage?: { promptTokens: number; completionTokens: number; totalTokens: number };
}

/** Counts the tokens that the AI uses, because they cost money. Stores them for each request, and as a monthly sum. */
class AiMetricsService {
  /** Never throws: if counting fails, the customer must still get the answer. */
  recordUsage({ usage, model }: AiCompletion, sessionId?: number): void {
    // Without usage data nothing is stored, and the monthly message count doesn't rise either.
    if (!usage) return;
    const { promptTokens: inputTokens, completionTokens: outputTokens, totalTokens } = usage;
    const today = new Date();
    // `getMonth()` counts from 0, so January is stored as 1. Month and year follow local time: a
    // request at 23:30 on 31 March counts for month 3, even if it is already April in UTC.
    const month = today.getMonth() + 1;
    const year = today.getFullYear();
    try {
      // Both tables are written or neither, so the monthly sum can't drift away from the single
      // rows.
      transaction(() => {
        db.insert(aiUsageLogs)
          .values({ sessionId, inputTokens, outputTokens, totalTokens, model: model || 'unknown' })
          .run();
        // The database does the adding: with 1000 input tokens stored, a request with 250 makes
        // 1250.
        const counted = db
          .update(aiMonthlyStats)
          .set({
            inputTokens: sql`${aiMonthlyStats.inputTokens} + ${inputTokens}`,
            outputTokens: sql`${aiMonthlyStats.outputTokens} + ${outputTokens}`,
            messagesCount: sql`${aiMonthlyStats.messagesCount} + 1`,
            updatedAt: today.toISOString(),
          })
          .where(and(eq(aiMonthlyStats.month, month), eq(aiMonthlyStats.year, year)))
          .run();
        // The first request of a month finds no row to update, so it creates one with its own
        // tokens and a message count of 1.
        if (counted.changes === 0) {
          db.insert(aiMonthlyStats).values({ month, year, inputTokens, outputTokens, messagesCount: 1 }).run();
        }
      });
      loggerService.info('AI-Metrics', 'Métricas de uso registradas', {
        totalTokens,
        model,
        sessionId: sessionId ?? 'N/A',
      });
    } catch (error) {
      loggerService.error('AI-Metrics', 'Falha ao registrar métricas de uso', error);
    }
  }
}

export const aiMetricsService = new AiMetricsService();
