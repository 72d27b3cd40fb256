import { isRefusal, messageOf, Refusal } from './errors';

/** Puts in front of a failure what it was that failed. What it is treated by stays. */
export async function explained<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const text = `${what}: ${messageOf(error)}`;
    throw isRefusal(error) ? new Refusal(text, { code: error.code, cause: error }) : new Error(text, { cause: error });
  }
}
