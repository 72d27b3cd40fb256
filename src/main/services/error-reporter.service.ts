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

/** Reports this installation's errors to the central server, the same error at most every 10 seconds. */
export class ErrorReporterService {
  private readonly fetch: typeof globalThis.fetch;
  private readonly lastReportTimes = new Map<string, number>();

  constructor(fetch: typeof globalThis.fetch = globalThis.fetch) {
    this.fetch = fetch;
  }

  /** Never throws, so that callers can report an error without handling another one. */
  async report(payload: ErrorReport): Promise<ErrorReportAnswer> {
    try {
      const given = redact(payload, { longestText: Infinity }) as ErrorReport;
      // Reports from the user interface arrive unchecked, so any field may be missing or have the wrong type.
      const error = {
        errorName: String(given.errorName || 'Error'),
        errorMessage: String(given.errorMessage || 'Unknown Error'),
        screen: String(given.screen || 'unknown'),
        action: given.action || null,
        stackTrace: given.stackTrace || null,
        componentStack: given.componentStack || null,
      };
      if (this.isRepeated(`${error.errorName}|${error.screen}|${error.errorMessage.slice(0, 100)}`)) {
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
      // Logged as a warning: an error would be reported again, in an endless loop.
      console.warn('[ErrorReporterService] Falha ao enviar relatório para o servidor:', message);
      return { success: false, error: message };
    }
  }

  /** True if the same error was reported within the last 10 seconds. Otherwise stores the time of this report. */
  private isRepeated(key: string): boolean {
    const now = Date.now();
    for (const [old, time] of this.lastReportTimes) {
      if (now - time < SAME_REPORT_MS) break;
      this.lastReportTimes.delete(old);
    }
    if (this.lastReportTimes.has(key)) return true;
    this.lastReportTimes.set(key, now);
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

/** Returns undefined if the database can't be read, because the error report must be sent even without these data. */
function optional<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

export const errorReporterService = new ErrorReporterService();
loggerService.reportErrorsTo((report) => errorReporterService.report(report));
