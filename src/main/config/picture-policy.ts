import { APP_CONFIG } from './app.config';

const hosts = [APP_CONFIG.LICENSE_SERVER_URL, APP_CONFIG.CARDAPIO_URL].map((url) => new URL(url).origin);

/** From where every page may show pictures: a menu that came back from a cloud refers to its own there. */
export const PICTURE_POLICY = `img-src 'self' data: blob: https://*.ifood.com.br ${hosts.join(' ')}`;
