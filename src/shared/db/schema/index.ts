/** All tables of the database, for use in queries. The SQL files in the folder `migrations` create them. */
export * from './restaurant';
export * from './menu';
export * from './conversations';
export * from './orders';
export * from './tables';
export * from './cash';
export * from './stock';
export * from './purchasing';
