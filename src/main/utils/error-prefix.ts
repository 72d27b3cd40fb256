import { isRefusal, messageOf, Refusal } from './errors';

/** Puts `what` in front of the message of an error: "Falha ao procurar Calabresa no iFood: Forbidden". */
export async function withErrorPrefix<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const text = `${what}: ${messageOf(error)}`;
    throw isRefusal(error) ? new Refusal(text, { code: error.code, cause: error }) : new Error(text, { cause: error });
  }
}
