try {
  // Before anything that reads its configuration is loaded. Variables that are set already win.
  process.loadEnvFile();
} catch {
  // An installed copy has no .env.
}

const { claimDataFolder } = await import('./shell/instance');
if (await claimDataFolder()) {
  const { start } = await import('./startup').catch(explainDamage);
  await start();
}

/** Without a readable database there is no window from which a backup could be restored. */
async function explainDamage(error: unknown): Promise<never> {
  if (!/^SQLITE_(NOTADB|CORRUPT)/.test(String((error as { code?: unknown }).code))) throw error;
  const { userDataFolder } = await import('./config/paths');
  console.error(
    `O banco de dados em ${userDataFolder} está danificado, e o ZarnFood não pode abrir. ` +
      'Para voltar ao último backup, descompacte o arquivo mais novo da pasta "backups" no lugar de restaurante.db, ' +
      'apague restaurante.db-wal e restaurante.db-shm, se houver, e abra o ZarnFood de novo.',
  );
  process.exit(1);
}
export {};
