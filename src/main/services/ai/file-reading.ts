import { z } from 'zod';

import { aiMetricsService } from './ai-metrics.service';

const tokens = z.number().catch(0);

/** The central server's response when its AI has read a picture or transcribed a recording. */
export const fileReading = z.object({
  success: z.literal(true),
  response: z
    .object({
      text: z.string().optional().catch(undefined),
      model: z.string().optional().catch(undefined),
      usage: z
        .object({ promptTokenCount: tokens, candidatesTokenCount: tokens, totalTokenCount: tokens })
        .optional()
        .catch(undefined),
    })
    .optional()
    .catch(undefined),
});

/** Counts the tokens that the AI has used for a picture or a recording. */
export function recordReading({ response }: z.output<typeof fileReading>): void {
  if (!response?.usage) return;
  const { text = '', model = 'proxy', usage } = response;
  aiMetricsService.recordUsage({
    text,
    model,
    usage: {
      promptTokens: usage.promptTokenCount,
      completionTokens: usage.candidatesTokenCount,
      totalTokens: usage.totalTokenCount,
    },
  });
}
