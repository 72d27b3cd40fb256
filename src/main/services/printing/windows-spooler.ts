/*
 * Prints raw bytes on printers installed in Windows by running PowerShell scripts, and lists those
 * printers for the settings. `open` only checks that the name exists and returns a link. Each
 * `send` on that link writes the bytes to a temporary file and starts the print script, whose exit
 * code becomes a message for staff and, where nothing was printed, the code `NOT_PRINTED`. Listing
 * is separate from printing: it keeps its last result for a while and falls back from PowerShell
 * to `wmic`.
 */
import { loggerService } from '@main/services/logger.service';
import { steadyNow } from '@main/utils/clock';
import { messageOf, Refusal } from '@main/utils/errors';
import { type RunProgram, runProgram, runScript, temporaryFile, withFile } from '@main/utils/powershell';

import { NOT_PRINTED, type PrinterLink } from './printer';

/**
 * UTF-8 output keeps names such as "Balcão" readable. If the query fails, its error is suppressed
 * and the output can be empty, which isn't valid JSON, so the caller moves on to `wmic`.
 */
const LIST_SCRIPT = `
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
Get-CimInstance Win32_Printer -ErrorAction SilentlyContinue | ForEach-Object { $_.Name } | ConvertTo-Json -Compress
`;

/**
 * The name arrives as a parameter and isn't pasted into the script, so quotes in it can't change
 * the command. The script prints the name if the printer exists and nothing otherwise.
 * PowerShell's `-eq` ignores upper and lower case.
 */
const FIND_SCRIPT = `
param([string]$printerName)
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
Get-CimInstance Win32_Printer | Where-Object { $_.Name -eq $printerName } | ForEach-Object { $_.Name }
`;

/**
 * Sends a file's bytes to a Windows printer unchanged (as `RAW`, without its driver). The exit code says what failed:
 * see `PRINT_FAILURES`.
 */
const PRINT_SCRIPT = `
param([string]$printerName, [string]$filePath)
$ErrorActionPreference = 'Stop'
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

[StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
public class ZarnDocument {
  public string Name;
  public string OutputFile;
  public string DataType;
}

public static class ZarnSpooler {
  [DllImport("winspool.drv", CharSet = CharSet.Unicode, ExactSpelling = true)]
  static extern bool OpenPrinterW(string name, out IntPtr printer, IntPtr defaults);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool ClosePrinter(IntPtr printer);
  [DllImport("winspool.drv", CharSet = CharSet.Unicode, ExactSpelling = true)]
  static extern int StartDocPrinterW(IntPtr printer, int level, [In, MarshalAs(UnmanagedType.LPStruct)] ZarnDocument document);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool EndDocPrinter(IntPtr printer);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool StartPagePrinter(IntPtr printer);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool EndPagePrinter(IntPtr printer);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool AbortPrinter(IntPtr printer);
  [DllImport("winspool.drv", ExactSpelling = true)]
  static extern bool WritePrinter(IntPtr printer, byte[] bytes, int count, out int written);

  public static int Print(string printerName, byte[] bytes) {
    IntPtr printer;
    if (!OpenPrinterW(printerName, out printer, IntPtr.Zero)) return 3;
    try {
      ZarnDocument document = new ZarnDocument();
      document.Name = "ZarnFood Print Job";
      document.DataType = "RAW";
      if (StartDocPrinterW(printer, 1, document) <= 0) return 4;
      int written = 0;
      bool complete = StartPagePrinter(printer)
        && WritePrinter(printer, bytes, bytes.Length, out written)
        && written == bytes.Length
        && EndPagePrinter(printer);
      // Abort: if the document were ended normally, half a receipt would print before the next attempt.
      if (!complete) AbortPrinter(printer);
      return complete && EndDocPrinter(printer) ? 0 : 5;
    } finally {
      ClosePrinter(printer);
    }
  }
}
'@
if (-not (Test-Path -LiteralPath $filePath)) { exit 2 }
exit [ZarnSpooler]::Print($printerName, [System.IO.File]::ReadAllBytes($filePath))
`;

/**
 * The keys are the exit codes of `PRINT_SCRIPT`, as text. A new exit code there needs a message
 * here, or staff will see the general one.
 */
const PRINT_FAILURES: Record<string, string> = {
  2: 'O arquivo de impressão foi apagado antes de imprimir. Imprima de novo.',
  3: 'Impressora não encontrada no Windows.',
  4: 'O Windows não aceitou a impressão. Verifique se a impressora está ligada.',
  5: 'A impressora parou no meio da impressão. Verifique o cabo e o papel.',
};

/** The exit codes that mean that nothing was printed. */
const NOTHING_CAME_OUT = new Set(['2', '3', '4']);

/** Parts of the names of Windows printers that can't print a receipt, such as those that write a file. */
const NO_RECEIPT_PRINTERS = [
  'microsoft print to pdf',
  'microsoft xps document writer',
  'fax',
  'onenote',
  'root print queue',
];

/**
 * Within these 30 seconds a list that isn't empty is returned without asking Windows again.
 */
const LIST_VALID_MS = 30_000;

/** Prints on printers that are installed in Windows. On other systems it finds no printer. */
export class WindowsSpooler {
  private readonly platform: NodeJS.Platform;
  private readonly run: RunProgram;
  private listed: string[] = [];
  private listedAt = 0;
  /**
   * The query that is running now, if there is one. It is cleared when the query ends, whether it
   * succeeded or not, so that a later call can start a new one.
   */
  private listing: Promise<string[]> | undefined;

  constructor(platform: NodeJS.Platform = process.platform, run: RunProgram = runProgram) {
    this.platform = platform;
    this.run = run;
  }

  /** The names of the installed printers. Simultaneous calls share one query, which takes Windows a few seconds. */
  async listPrinters(): Promise<string[]> {
    if (this.platform !== 'win32') return [];
    // An empty list isn't reused, because a printer may be being installed at this moment.
    if (this.listed.length > 0 && steadyNow() - this.listedAt < LIST_VALID_MS) return this.listed;
    this.listing ??= this.askForPrinters().finally(() => {
      this.listing = undefined;
    });
    return this.listing;
  }

  /** Checks that the printer is installed, but sends nothing to it yet. Rejects if Windows doesn't know it. */
  async open(printerName: string): Promise<PrinterLink> {
    if (!(await this.isKnown(printerName))) {
      throw new Refusal(`Impressora Spooler nao encontrada no Windows: ${printerName}`);
    }
    // No port stays open between jobs, so this flag is the link's whole state. After a failed job
    // `Printer` closes the link, and the next job calls `open` again, which repeats the check that
    // the printer exists.
    let isOpen = true;
    return {
      get isOpen() {
        return isOpen;
      },
      send: (bytes) => this.print(printerName, bytes),
      close: async () => {
        isOpen = false;
      },
    };
  }

  private async isKnown(printerName: string): Promise<boolean> {
    if (this.platform !== 'win32') return false;
    // The script ends successfully even if it finds nothing, so the answer is in its output: only
    // blank text means that the printer is unknown.
    return (await runScript(this.run, FIND_SCRIPT, { printerName })).trim() !== '';
  }

  private async print(printerName: string, bytes: Uint8Array): Promise<void> {
    const filePath = temporaryFile('.bin');
    try {
      await withFile(filePath, bytes, () => runScript(this.run, PRINT_SCRIPT, { printerName, filePath }));
    } catch (cause) {
      // The code can be an exit code such as 3 or a text such as `ENOENT` if PowerShell didn't
      // start. As text, both can be looked up in the same way.
      const status = String((cause as { code?: unknown }).code);
      // Code 5 gets no `NOT_PRINTED`, because part of the receipt may already be on paper and a
      // retry could print it twice. An unknown code is treated with the same caution.
      const code = NOTHING_CAME_OUT.has(status) ? NOT_PRINTED : undefined;
      throw new Refusal(
        PRINT_FAILURES[status] ??
          'O Windows não conseguiu imprimir. Verifique se a impressora está ligada e com papel.',
        { cause, code },
      );
    }
  }

  private async askForPrinters(): Promise<string[]> {
    try {
      // Any failure of PowerShell, including output that can't be parsed, leads to `wmic`. The
      // filter comes after both, so PDF and fax printers are left out whichever tool answered.
      this.listed = (await this.askPowerShell().catch(() => this.askWmic())).filter(printsReceipts);
      this.listedAt = steadyNow();
      return this.listed;
    } catch (error) {
      loggerService.warn('PrinterService', `O Windows não listou as impressoras: ${messageOf(error)}`);
      // The stored list and its time stay as they were, so a failure isn't remembered as a result
      // and the next call asks again.
      return [];
    }
  }

  private async askPowerShell(): Promise<string[]> {
    // PowerShell returns a list, but for a single printer only a string.
    const answer: unknown = JSON.parse((await runScript(this.run, LIST_SCRIPT, {})).trim());
    // Wrapping and flattening gives a list in each case: a list stays one, "Balcão" becomes a list
    // of one, and null becomes an empty name that the filter removes.
    return [answer]
      .flat()
      .map((name) => String(name ?? '').trim())
      .filter(Boolean);
  }

  /** Lists the printers with the older tool `wmic`, in case PowerShell is blocked on this computer. */
  private async askWmic(): Promise<string[]> {
    const lines = (await this.run('wmic', ['printer', 'get', 'name'])).split(/\r?\n/).map((line) => line.trim());
    // `wmic` prints a table, so its heading "Name" and the blank lines between the rows have to
    // go.
    return lines.filter((line) => line && line.toLowerCase() !== 'name');
  }
}

const printsReceipts = (name: string): boolean =>
  !NO_RECEIPT_PRINTERS.some((other) => name.toLowerCase().includes(other));
