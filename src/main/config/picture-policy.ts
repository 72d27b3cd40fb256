import { APP_CONFIG } from './app.config';

const hosts = [APP_CONFIG.LICENSE_SERVER_URL, APP_CONFIG.CARDAPIO_URL].map((url) => new URL(url).origin);

/** Pages may load pictures from the cloud's hosts, because a menu restored from the cloud refers to pictures there. */
export const PICTURE_POLICY = `img-src 'self' data: blob: https://*.ifood.com.br ${hosts.join(' ')}`;
