export { db, sqlite } from './connection';
export { migrateAbsolutePathsToRelative, migrateImagesToHashDeduplication } from './image-paths';
export { runMigrations } from './preparation';
export { afterCommit, transaction } from './transaction';
