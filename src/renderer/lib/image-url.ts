import { isDesktop } from './desktop';

const MEDIA_SCHEME = 'media://';

/**
 * The address at which this page finds a stored picture: "media://images/products/a.jpg", a path of older data, or
 * something that is an address already. Empty text when there is none.
 */
export function resolveImageUrl(reference: string | null | undefined): string {
  if (!reference) return '';
  if (/^(http|data:)/.test(reference)) return reference;
  const path = reference.replaceAll('\\', '/').replace(MEDIA_SCHEME, '');
  if (isDesktop()) return `/media/${path.split('/').map(encodeURIComponent).join('/')}`;
  return `/api/images/products/${encodeURIComponent(path.split('/').at(-1)!)}`;
}
