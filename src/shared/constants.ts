/**
 * Every outside address that the hub calls, as built in. Each has an override in the environment,
 * read in main/config/app.config.ts. The central server has no public name yet: a reserved one
 * never resolves, and the hub works on as with a server out of reach.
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
