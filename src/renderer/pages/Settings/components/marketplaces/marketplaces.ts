/** How each marketplace is spoken of. */
export interface Marketplace {
  name: string;
  /** "on iFood" */
  at: string;
  /** "by iFood" */
  by: string;
  /** "the menu that is kept on iFood" */
  menuThere: string;
}

export const IFOOD: Marketplace = {
  name: 'iFood',
  at: 'no iFood',
  by: 'pelo iFood',
  menuThere: 'o cardápio cadastrado no iFood',
};

/** The store is a he, the company a she. */
export const NINEFOOD: Marketplace = {
  name: '99Food',
  at: 'no 99Food',
  by: 'pela 99Food',
  menuThere: 'o cardápio cadastrado na 99Food',
};
