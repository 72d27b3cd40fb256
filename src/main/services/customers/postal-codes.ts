import { APP_CONFIG } from '@main/config/app.config';
import { Refusal } from '@main/utils/errors';
import type { PostalAddress } from '@shared/types/postal-address';
import { z } from 'zod';

/**
 * The timeout of a request. It is short, so that the second postal code service is asked soon if the first one hangs.
 */
const TIMEOUT_MS = 6_000;

const text = z.string().nullish();

/** ViaCEP's response for a postal code. If the code is unknown, `erro` is true or "true". */
const viaCepReply = z.object({
  erro: z.unknown().optional(),
  logradouro: z.string(),
  bairro: text,
  localidade: text,
  uf: text,
});

const brasilApiReply = z.object({ street: z.string().nullable(), neighborhood: text, city: text, state: text });

/** Looks up the address of a postal code. Asks a second web service if the first doesn't know it or doesn't respond. */
export class PostalCodes {
  private readonly fetch: typeof globalThis.fetch;

  constructor(fetch: typeof globalThis.fetch = globalThis.fetch) {
    this.fetch = fetch;
  }

  /** Resolves to null if the code is unknown. Rejects if neither service can be reached. */
  async find(postalCode: unknown): Promise<PostalAddress | null> {
    if (typeof postalCode !== 'string' || !/^\d{8}$/.test(postalCode)) throw new Refusal('O CEP deve conter 8 dígitos');
    const first = await this.askViaCep(postalCode).catch(() => undefined);
    if (first) return first;
    try {
      return await this.askBrasilApi(postalCode);
    } catch (error) {
      if (first === null) return null;
      throw new Refusal('Os serviços de CEP não responderam', { cause: error });
    }
  }

  private async askViaCep(postalCode: string): Promise<PostalAddress | null> {
    const reply = viaCepReply.safeParse(await this.read(`${APP_CONFIG.VIACEP_URL}/ws/${postalCode}/json/`)).data;
    if (!reply || reply.erro) return null;
    const { logradouro, bairro, localidade, uf } = reply;
    return { street: logradouro, neighborhood: bairro ?? '', city: localidade ?? '', state: uf ?? '' };
  }

  private async askBrasilApi(postalCode: string): Promise<PostalAddress | null> {
    const reply = brasilApiReply.safeParse(
      await this.read(`${APP_CONFIG.BRASILAPI_URL}/api/cep/v2/${postalCode}`),
    ).data;
    if (!reply) return null;
    const { street, neighborhood, city, state } = reply;
    return { street: street ?? '', neighborhood: neighborhood ?? '', city: city ?? '', state: state ?? '' };
  }

  private async read(url: string): Promise<unknown> {
    const response = await this.fetch(url, { signal: AbortSignal.timeout(TIMEOUT_MS) });
    return response.json();
  }
}

export const postalCodes = new PostalCodes();
