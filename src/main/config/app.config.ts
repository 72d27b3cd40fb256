import { SHARED_CONFIG } from '@shared/constants';

import { secrets } from './secrets';

/** An empty variable counts as absent. */
const override = (name: string, builtIn: string): string => process.env[name] || builtIn;

/** Paths that begin with a slash are appended to it. */
const address = (name: string, builtIn: string): string => override(name, builtIn).replace(/\/+$/, '');

/** A typing error here would lock everybody out. */
const duration = (name: string, builtIn: string): string =>
  /^\d+[dhms]$/.test(process.env[name] ?? '') ? process.env[name]! : builtIn;

/** 0 lets the system choose a free one. */
const port = (name: string, builtIn: number): number =>
  /^\d{1,5}$/.test(process.env[name] ?? '') ? Number(process.env[name]) : builtIn;

/** The back end's configuration, fixed for the life of the process. What users set lives in the settings table. */
export const APP_CONFIG = {
  LICENSE_SERVER_URL: address('ZARNFOOD_CENTRAL_URL', SHARED_CONFIG.LICENSE_SERVER_URL),
  CARDAPIO_URL: address('ZARNFOOD_MENU_URL', SHARED_CONFIG.CARDAPIO_URL),
  IFOOD_URL: address('ZARNFOOD_IFOOD_URL', SHARED_CONFIG.IFOOD_URL),
  NINEFOOD_URL: address('ZARNFOOD_99FOOD_URL', SHARED_CONFIG.NINEFOOD_URL),
  /** A gateway to speak to instead of WhatsApp itself. */
  WHATSAPP_URL: address('ZARNFOOD_WHATSAPP_URL', ''),
  VIACEP_URL: address('ZARNFOOD_VIACEP_URL', SHARED_CONFIG.VIACEP_URL),
  BRASILAPI_URL: address('ZARNFOOD_BRASILAPI_URL', SHARED_CONFIG.BRASILAPI_URL),
  JWT_SECRET: override('JWT_SECRET', secrets.jwtSecret),
  TOKEN_EXPIRY: duration('TOKEN_EXPIRY', SHARED_CONFIG.TOKEN_EXPIRY),
  AI_PROVIDER: override('AI_PROVIDER', 'gemini'),
  NETWORK_PORT: port('ZARNFOOD_NETWORK_PORT', 3003),
  DATABASE_NAME: 'restaurante.db',
} as const;
