import { APP_CONFIG } from './app.config';

const hosts = [APP_CONFIG.LICENSE_SERVER_URL, APP_CONFIG.CARDAPIO_URL].map((url) => new URL(url).origin);

/**
 * The part of the content security policy that lists where pages may load pictures from. The cloud's hosts are
 * included, because a menu that was restored from the cloud refers to pictures there.
 */
export const PICTURE_POLICY = `img-src 'self' data: blob: https://*.ifood.com.br ${hosts.join(' ')}`;
