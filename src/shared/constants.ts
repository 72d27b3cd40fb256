/** Environment variables can replace these values: see app.config.ts. Addresses with ".example" don't exist yet. */
export const SHARED_CONFIG = {
  LICENSE_SERVER_URL: 'https://central.zarnfood.example/api',
  CARDAPIO_URL: 'https://central.zarnfood.example',
  IFOOD_URL: 'https://merchant-api.ifood.com.br',
  NINEFOOD_URL: 'https://openapi.99food.example',
  VIACEP_URL: 'https://viacep.com.br',
  BRASILAPI_URL: 'https://brasilapi.com.br',
  TOKEN_EXPIRY: '3d', // how long a sign-in by e-mail and password is valid
} as const;
