/** How each marketplace is spoken of. */
export interface Marketplace {
  name: string;
  /** "on iFood" */
  at: string;
  /** "by iFood" */
  by: string;
}

export const IFOOD: Marketplace = { name: 'iFood', at: 'no iFood', by: 'pelo iFood' };
