/**
 * The default addresses of the servers that ZarnFood calls. Environment variables can replace each address: see
 * main/config/app.config.ts. Addresses that end in ".example" don't exist yet: ZarnFood then works as if that server
 * were offline.
 */
export const SHARED_CONFIG = {
  LICENSE_SERVER_URL: 'https://central.zarnfood.example/api',
  CARDAPIO_URL: 'https://central.zarnfood.example',
  IFOOD_URL: 'https://merchant-api.ifood.com.br',
  NINEFOOD_URL: 'https://openapi.99food.example',
  VIACEP_URL: 'https://viacep.com.br',
  BRASILAPI_URL: 'https://brasilapi.com.br',
  TOKEN_EXPIRY: '3d',
} as const;
