/*
 * Tests `WindowsSpooler` without Windows: a fake program runner takes the place of PowerShell and
 * `wmic`, records what it was asked to run and returns the answer that the test supplies. `print`
 * goes through a whole job on top of that, first `open` and then `send`, and captures the bytes
 * while the temporary file still exists. The temporary files themselves are real, so the tests can
 * read them during a run and check afterwards that they are gone.
 */
import { existsSync, readFileSync } from 'node:fs';

import { expect, test } from 'vitest';

import { WindowsSpooler } from './windows-spooler';

/** A spooler on a simulated Windows. `answer` returns the output of a script, and `runs` lists the scripts that ran. */
function windows(answer: (asked: { script: string; parameters: string[] }) => string | Promise<string>) {
  const runs: { file: string; script: string; parameters: string[] }[] = [];
  const spooler = new WindowsSpooler('win32', async (program, args) => {
    const file = args[args.indexOf('-File') + 1]!;
    // The script must be read now, because its file is deleted after the run. `wmic` has no script
    // file, so its program name stands in for the script.
    const script = program === 'powershell' ? readFileSync(file, 'utf8') : program;
    const run = { file, script, parameters: args.slice(args.indexOf('-File') + 2) };
    runs.push(run);
    return answer(run);
  });
  return { spooler, runs };
}

/** Prints some bytes on a simulated Windows. Returns the bytes that Windows got, and the scripts that ran. */
async function print(bytes: Buffer, printer = 'Balcão') {
  let printed: Buffer | undefined;
  const { spooler, runs } = windows(({ parameters: [, printerName, option, data] }) => {
    // Only the print script gets `-filePath`. The script that looks for the printer has just the
    // name, so it leaves `printed` alone.
    if (option === '-filePath') printed = readFileSync(data!);
    return `${printerName}\r\n`;
  });
  const link = await spooler.open(printer);
  await link.send(bytes);
  return { printed, runs };
}

test('the bytes of a print job reach Windows unchanged', async () => {
  const bytes = Buffer.from([0x1b, 0x40, 0xff, 0x00]);
  expect((await print(bytes)).printed).toEqual(bytes);
});

test('a printer’s name is passed to scripts as a parameter, so that it can’t run as a command', async () => {
  const name = `Balcão'; Remove-Item C:\\* #"`;
  const { runs } = await print(Buffer.from('A'), name);
  // One run looks for the printer and the other prints. Both must receive the name in the same
  // way.
  expect(runs).toHaveLength(2);
  for (const { script, parameters } of runs) {
    expect(parameters.slice(0, 2)).toEqual(['-printerName', name]);
    expect(script).not.toContain('Balc');
  }
});

test('the temporary files of a print job are deleted after printing', async () => {
  const { runs } = await print(Buffer.from('A'));
  // The second run is the print script. Its parameters are `-printerName`, the name, `-filePath`
  // and the path, so index 3 is the file with the bytes.
  const files = [...runs.map(({ file }) => file), runs[1]!.parameters[3]!];
  expect(files.filter((file) => existsSync(file))).toEqual([]);
});

test.each([
  [3, 'Impressora não encontrada no Windows.'],
  [5, 'A impressora parou no meio da impressão. Verifique o cabo e o papel.'],
  ['ENOENT', 'O Windows não conseguiu imprimir. Verifique se a impressora está ligada e com papel.'], // PowerShell isn't installed
])('if the Windows print script fails with the code %s, the error message is "%s"', async (code, message) => {
  const { spooler } = windows(({ parameters }) => {
    // The search for the printer must still succeed, or `open` would reject before `send` is
    // tested.
    if (parameters.includes('-filePath')) throw Object.assign(new Error('Command failed'), { code });
    return 'Balcão';
  });
  const link = await spooler.open('Balcão');
  await expect(link.send(Buffer.from('A'))).rejects.toThrow(message);
});

test('ZarnFood can’t connect to a printer that Windows doesn’t know', async () => {
  await expect(windows(() => '\r\n').spooler.open('Bar')).rejects.toThrow('nao encontrada');
});

test('on Linux, ZarnFood lists no Windows printers and can’t connect to one', async () => {
  const elsewhere = new WindowsSpooler('linux', async () => 'Bar');
  await expect(elsewhere.open('Bar')).rejects.toThrow('nao encontrada');
  expect(await elsewhere.listPrinters()).toEqual([]);
});

test.each([
  ['["Balcão"," Cozinha ","","Microsoft Print to PDF","FAX da loja"]', ['Balcão', 'Cozinha']],
  ['"Balcão"', ['Balcão']], // a single printer comes as a string instead of a list
  ['null', []],
  ['', ['Bar']], // PowerShell returns nothing: the older tool `wmic` is used
])(
  "the list of Windows printers leaves out PDF and fax printers, whatever form PowerShell’s answer has: '%s'",
  async (answer, expected) => {
    const { spooler } = windows(({ script }) => (script === 'wmic' ? 'Name  \r\nBar  \r\n\r\n' : answer));
    // The two calls overlap, so they share one query, and both must get the filtered list.
    const lists = await Promise.all([spooler.listPrinters(), spooler.listPrinters()]);
    expect(lists).toEqual([expected, expected]);
  },
);

test.each([
  ['"Balcão"', false],
  ['null', true], // staff may be installing a printer right now
])(
  'listing the printers a second time asks Windows again only if the first time found none (found: %s, asked again: %s)',
  async (answer, isAskedAgain) => {
    const { spooler, runs } = windows(() => answer);
    await spooler.listPrinters();
    // The count is compared instead of fixed, because one listing can take more than one run when
    // `wmic` has to help out.
    const asked = runs.length;
    await spooler.listPrinters();
    expect(runs.length > asked).toBe(isAskedAgain);
  },
);
