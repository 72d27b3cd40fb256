import { errorText } from '@renderer/lib';
import { toast } from '@renderer/ui';

export const say = (text: string) => toast.success(text, { id: 'menu' });
export const complain = (text: string) => toast.error(text);

/** For a request that may fail: this text, and then the reason where we know it. */
export const introducedBy =
  (text: string) =>
  (error: unknown): never => {
    throw new Error(`${text} ${errorText(error, '')}`.trim(), { cause: error });
  };
