import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

/**
 * A Python program that creates a pseudo-terminal and reads from it like a printer. If it is started as "jammed", it
 * reads nothing until `clearJam()` is called.
 */
const PRINTER = `
import os, pty, sys, time, tty
port, cable = pty.openpty()
tty.setraw(cable)
os.symlink(os.ttyname(cable), sys.argv[1])
os.close(cable)
os.write(2, b'ready')
if sys.argv[2] == 'jammed': sys.stdin.readline()
while True:
    try: os.write(1, os.read(port, 4096))
    except OSError: time.sleep(0.01) # nobody has the port open
`;

/** A stand-in for a printer at a real serial port. It can be unplugged and plugged in again under the same path. */
export class SerialPrinter {
  private readonly folder = mkdtempSync(join(tmpdir(), 'zarnfood-serial-'));
  private readonly link = join(this.folder, 'printer');
  private printer: ChildProcess | undefined;
  private received = Buffer.alloc(0);
  /** The program only accepts ports under /dev, so the path begins there and leads to the test's folder. */
  readonly path = `/dev/..${this.link}`;

  constructor() {
    afterAll(async () => {
      await this.pullOut();
      rmSync(this.folder, { recursive: true });
    });
  }

  async plugIn({ jammed = false } = {}): Promise<void> {
    const printer = spawn('python3', ['-c', PRINTER, this.link, jammed ? 'jammed' : 'working']);
    this.printer = printer;
    printer.stdout.on('data', (data: Buffer) => {
      this.received = Buffer.concat([this.received, data]);
    });
    const [first] = (await once(printer.stderr, 'data')) as [Buffer];
    if (first.toString() !== 'ready') throw new Error(first.toString());
  }

  clearJam(): void {
    this.printer?.stdin?.write('\n');
  }

  async pullOut(): Promise<void> {
    const { printer } = this;
    this.printer = undefined;
    if (!printer) return;
    const gone = once(printer, 'close');
    printer.kill('SIGKILL');
    await gone;
    rmSync(this.link);
  }

  /** Everything that was printed so far, also before the printer was unplugged. */
  get paper(): string {
    return this.received.toString('latin1');
  }
}
