import { isRefusal, messageOf, Refusal } from './errors';

/**
 * If the work fails, puts `what` in front of the error message: "Falha ao procurar Calabresa no iFood: Forbidden". A
 * `Refusal` stays a `Refusal` with the same code.
 */
export async function withErrorPrefix<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const text = `${what}: ${messageOf(error)}`;
    throw isRefusal(error) ? new Refusal(text, { code: error.code, cause: error }) : new Error(text, { cause: error });
  }
}
