export function registerLicenseHandlers(): void {}
