export function migrateAbsolutePathsToRelative(): void {
  migrateImagesToHashDeduplication();
}

export function migrateImagesToHashDeduplication(): void {}
