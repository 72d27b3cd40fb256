/**
 * Defaults that environment variables can replace: see main/config/app.config.ts. The URLs are those of the servers
 * that ZarnFood calls. Addresses that contain ".example" don't exist yet: ZarnFood then works as if that server were
 * offline.
 */
export const SHARED_CONFIG = {
  LICENSE_SERVER_URL: 'https://central.zarnfood.example/api',
  CARDAPIO_URL: 'https://central.zarnfood.example',
  IFOOD_URL: 'https://merchant-api.ifood.com.br',
  NINEFOOD_URL: 'https://openapi.99food.example',
  VIACEP_URL: 'https://viacep.com.br',
  BRASILAPI_URL: 'https://brasilapi.com.br',
  TOKEN_EXPIRY: '3d', // the longest time for which a sign-in by e-mail and password is valid
} as const;
