import { createHash } from 'node:crypto';
import { crc32, deflateSync } from 'node:zlib';

import type { Route } from './stand-in';

/** Stands in for the server from which a marketplace's photos can be downloaded without signing in. */
export class PictureShelf {
  private readonly pictures = new Map<string, Buffer>();
  private readonly url: () => string;

  constructor(url: () => string) {
    this.url = url;
  }

  /** Stores a photo and returns its URL. */
  keep(bytes: Buffer): string {
    const name = `${createHash('md5').update(bytes).digest('hex')}.png`;
    this.pictures.set(name, bytes);
    return `${this.url()}/pictures/${name}`;
  }

  readonly routes: Record<string, Route> = {
    'GET /pictures/{name}': (_request, name) => {
      const picture = this.pictures.get(name);
      return picture ? { status: 200, body: picture } : { status: 404 };
    },
  };
}

/** Creates a square PNG photo of one colour. The colour follows from the name. */
export function paint(name: string): Buffer {
  const size = 64;
  const colour = crc32(name);
  const pixel = [128 + ((colour >> 16) & 127), 128 + ((colour >> 8) & 127), 128 + (colour & 127)];
  const row = Buffer.from([0, ...Array.from({ length: size }, () => pixel).flat()]);
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header.set([8, 2], 8); // eight bits each of red, green and blue
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(Array.from({ length: size }, () => row)))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const frame = Buffer.alloc(8);
  frame.writeUInt32BE(data.length, 0);
  frame.writeUInt32BE(crc32(body), 4);
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
}
