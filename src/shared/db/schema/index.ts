/** Every table of the restaurant, one record each, for queries on both sides of the migrations. */
export * from './restaurant';
export * from './menu';
export * from './conversations';
export * from './orders';
export * from './tables';
export * from './cash';
export * from './stock';
export * from './purchasing';
