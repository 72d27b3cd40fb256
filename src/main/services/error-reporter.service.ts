import { arch, platform, release } from 'node:os';

import type { ErrorReport, ErrorReportAnswer } from '@shared/channels/logger';
import { restaurants } from '@shared/db/schema';
import { z } from 'zod';

import { APP_CONFIG } from '../config/app.config';
import { appVersion } from '../config/paths';
import { db } from '../db';
import { messageOf } from '../utils/errors';
import { redact } from '../utils/redact';
import { cloudAccountService } from './cloud-account.service';
import { loggerService } from './logger.service';

const SAME_REPORT_MS = 10_000;
const TIMEOUT_MS = 8000;

const answerSchema = z
  .object({
    error: z.string().optional().catch(undefined),
    reportId: z
      .union([z.string(), z.number().transform(String)])
      .optional()
      .catch(undefined),
  })
  .catch({});

/** Tells the central server of the errors of this installation, the same one at most every 10 s. */
export class ErrorReporterService {
  private readonly fetch: typeof globalThis.fetch;
  /** When each report was last accepted, the oldest first. */
  private readonly accepted = new Map<string, number>();

  constructor(fetch: typeof globalThis.fetch = globalThis.fetch) {
    this.fetch = fetch;
  }

  /** Never fails: whoever reports an error has trouble enough. */
  async report(payload: ErrorReport): Promise<ErrorReportAnswer> {
    try {
      // A payload may come from a screen, with anything in it.
      const given = redact(payload, { longestText: Infinity }) as ErrorReport;
      const error = {
        errorName: String(given.errorName || 'Error'),
        errorMessage: String(given.errorMessage || 'Unknown Error'),
        screen: String(given.screen || 'unknown'),
        action: given.action || null,
        stackTrace: given.stackTrace || null,
        componentStack: given.componentStack || null,
      };
      if (this.wasJustAccepted(`${error.errorName}|${error.screen}|${error.errorMessage.slice(0, 100)}`)) {
        return { success: true };
      }
      return await this.send({
        ...error,
        appVersion,
        platform: `${platform()} ${arch()} (${release()})`,
        extraData: given.extraData || null,
        ...whoReports(),
      });
    } catch (error) {
      const message = messageOf(error) || 'Network error';
      // A warning, never an error: that would be reported in its turn, and so on.
      console.warn('[ErrorReporterService] Falha ao enviar relatório para o servidor:', message);
      return { success: false, error: message };
    }
  }

  private wasJustAccepted(key: string): boolean {
    const now = Date.now();
    for (const [old, time] of this.accepted) {
      if (now - time < SAME_REPORT_MS) break;
      this.accepted.delete(old);
    }
    if (this.accepted.has(key)) return true;
    this.accepted.set(key, now);
    return false;
  }

  private async send(report: object): Promise<ErrorReportAnswer> {
    const response = await this.fetch(`${APP_CONFIG.LICENSE_SERVER_URL}/api/errors/report`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(report),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!response.ok) {
      const { error } = answerSchema.parse(await response.json().catch(() => ({})));
      return { success: false, error: error || `HTTP ${response.status}` };
    }
    const { reportId } = answerSchema.parse(await response.json());
    return { success: true, reportId };
  }
}

function whoReports() {
  const user = optional(() => cloudAccountService.getStoreData()?.user);
  const restaurant = optional(() => db.select({ name: restaurants.name }).from(restaurants).limit(1).get());
  return {
    userId: user?.id || null,
    restaurantName: restaurant?.name || user?.name || 'ZarnFood Desktop',
    userEmail: user?.email || null,
  };
}

/** The database itself may be what failed: the report then goes out without it. */
function optional<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

export const errorReporterService = new ErrorReporterService();
loggerService.reportErrorsTo((report) => errorReporterService.report(report));
