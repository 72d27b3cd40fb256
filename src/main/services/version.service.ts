/** The latest version that the central server has told of. */
class VersionService {
  private latest: string | undefined;

  getLatest(): string | undefined {
    return this.latest;
  }

  setLatest(version: string): void {
    this.latest = version.trim() || undefined;
  }
}

export const versionService = new VersionService();
