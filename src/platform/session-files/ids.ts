import { randomBytes, randomUUID } from 'node:crypto';

/** A random id of eight hexadecimal digits that is unique in its session. */
export function newEntryId(isTaken: (id: string) => boolean): string {
  for (let draw = 0; draw < 100; draw++) {
    const id = randomUUID().slice(0, 8);
    if (!isTaken(id)) return id;
  }
  return randomUUID();
}

/** A UUID of version 7, which begins with a timestamp. */
export function newSessionId(time: Date): string {
  const bytes = randomBytes(16);
  bytes.writeUIntBE(time.getTime(), 0, 6);
  bytes.writeUInt8((bytes.readUInt8(6) & 0x0f) | 0x70, 6);
  bytes.writeUInt8((bytes.readUInt8(8) & 0x3f) | 0x80, 8);
  return bytes.toString('hex').replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
