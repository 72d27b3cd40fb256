try {
  // Before anything that reads its configuration is loaded. Variables that are set already win.
  process.loadEnvFile();
} catch {
  // An installed copy has no .env.
}

const { claimDataFolder } = await import('./shell/instance');
if (await claimDataFolder()) {
  const { start } = await import('./startup');
  await start();
}
export {};
