import { SHARED_CONFIG } from '@shared/constants';

import { secrets } from './secrets';

const override = (name: string, builtIn: string): string => process.env[name] || builtIn;

/** Reads a URL without the slashes at its end, because the paths that are appended to it begin with one. */
const address = (name: string, builtIn: string): string => override(name, builtIn).replace(/\/+$/, '');

/**
 * Reads how long a sign-in stays valid, such as `12h`. An invalid value would break every sign-in, so the built-in one
 * is used instead.
 */
const duration = (name: string, builtIn: string): string =>
  /^\d+[dhms]$/.test(process.env[name] ?? '') ? process.env[name]! : builtIn;

const port = (name: string, builtIn: number): number =>
  /^\d{1,5}$/.test(process.env[name] ?? '') ? Number(process.env[name]) : builtIn;

/**
 * The back end's configuration, which can't change while the program runs. The settings that staff can change are in
 * the table `settings`.
 */
export const APP_CONFIG = {
  LICENSE_SERVER_URL: address('ZARNFOOD_CENTRAL_URL', SHARED_CONFIG.LICENSE_SERVER_URL),
  CARDAPIO_URL: address('ZARNFOOD_MENU_URL', SHARED_CONFIG.CARDAPIO_URL),
  IFOOD_URL: address('ZARNFOOD_IFOOD_URL', SHARED_CONFIG.IFOOD_URL),
  NINEFOOD_URL: address('ZARNFOOD_99FOOD_URL', SHARED_CONFIG.NINEFOOD_URL),
  /**
   * The URL of a server that sends and receives the WhatsApp messages for ZarnFood. If it is empty, ZarnFood connects
   * to WhatsApp itself.
   */
  WHATSAPP_URL: address('ZARNFOOD_WHATSAPP_URL', ''),
  VIACEP_URL: address('ZARNFOOD_VIACEP_URL', SHARED_CONFIG.VIACEP_URL),
  BRASILAPI_URL: address('ZARNFOOD_BRASILAPI_URL', SHARED_CONFIG.BRASILAPI_URL),
  JWT_SECRET: override('JWT_SECRET', secrets.jwtSecret),
  TOKEN_EXPIRY: duration('TOKEN_EXPIRY', SHARED_CONFIG.TOKEN_EXPIRY),
  AI_PROVIDER: override('AI_PROVIDER', 'gemini'),
  NETWORK_PORT: port('ZARNFOOD_NETWORK_PORT', 3003),
  DATABASE_NAME: 'restaurante.db',
} as const;
