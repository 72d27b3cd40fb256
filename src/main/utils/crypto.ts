import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from 'node:crypto';

import { secrets } from '../config/secrets';
import { readMachineId } from './machine-id';

const CIPHER = 'aes-256-cbc';

interface KeyMaterial {
  readMachineId: () => string;
  salt: string;
  /** The key is derived from this text if the machine id can't be read. */
  fallback: string;
}

/**
 * Encrypts and decrypts secrets with a key derived from this computer's id. `encrypt` and `decrypt` return an empty
 * text after an error.
 */
export class FieldCipher {
  private readonly material: KeyMaterial;
  private machineKey?: Buffer;
  private fallbackKey?: Buffer;

  constructor(material: KeyMaterial) {
    this.material = material;
  }

  encrypt(text: string): string {
    if (!text) return '';
    try {
      const vector = randomBytes(16);
      const cipher = createCipheriv(CIPHER, this.getMachineKey() ?? this.getFallbackKey(), vector);
      return `${vector.toString('hex')}:${cipher.update(text, 'utf8', 'hex')}${cipher.final('hex')}`;
    } catch (error) {
      console.error('Erro ao criptografar:', error);
      return '';
    }
  }

  decrypt(stored: string): string {
    if (typeof stored !== 'string') return '';
    const [vector, text, ...rest] = stored.split(':');
    if (!vector || !text || rest.length > 0) return '';

    const machineKey = this.getMachineKey();
    try {
      if (machineKey) return decipher(vector, text, machineKey);
    } catch {
      // Try the fallback key: the secret may have been encrypted while the machine id couldn't be read.
    }
    try {
      return decipher(vector, text, this.getFallbackKey());
    } catch (error) {
      console.error('Erro ao descriptografar:', error);
      return '';
    }
  }

  private getMachineKey(): Buffer | undefined {
    try {
      return (this.machineKey ??= this.deriveKey(this.material.readMachineId()));
    } catch (error) {
      console.error('Falha ao obter machineId para criptografia:', error);
      return undefined;
    }
  }

  private getFallbackKey(): Buffer {
    return (this.fallbackKey ??= this.deriveKey(this.material.fallback));
  }

  /** Derives the key with scrypt's default parameters. With others, stored secrets couldn't be decrypted any more. */
  private deriveKey(password: string): Buffer {
    return scryptSync(password, this.material.salt, 32);
  }
}

/**
 * Decrypts a text. A wrong key nearly always causes an error: either the cipher throws, or the result isn't valid
 * UTF-8.
 */
function decipher(vector: string, text: string, key: Buffer): string {
  const cipher = createDecipheriv(CIPHER, key, Buffer.from(vector, 'hex'));
  const bytes = Buffer.concat([cipher.update(text, 'hex'), cipher.final()]);
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
}

const fields = new FieldCipher({
  readMachineId,
  salt: secrets.encryptionSalt,
  fallback: secrets.encryptionFallback,
});

export const encrypt = (text: string): string => fields.encrypt(text);
export const decrypt = (stored: string): string => fields.decrypt(stored);
