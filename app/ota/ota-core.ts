import { createHash, type KeyLike, sign, verify } from 'node:crypto';
import { isRecord } from '#contract/plain-data.ts';
import { isVersionString } from '#contract/versions.ts';

/** The public half of the key that signs releases, as `npm run ota keygen` prints it. While there is none, nothing verifies. */
export const OTA_PUBLIC_KEY = process.env.QZ_OTA_PUBLIC_KEY || '';

export const KINDS = ['code', 'images'] as const;
export type PackKind = (typeof KINDS)[number];

/** Describes the zip of a pack. It may have further fields, and the signature covers them too. */
export interface Manifest {
  kind: PackKind;
  version: string;
  url: string;
  /** The checksum of the zip, as `size` is its size. */
  sha256: string;
  size: number;
  signature: string;
  /** The `treeHash` of the files in the zip. */
  hash?: string;
  /** Code only: the lowest shell that may run it. */
  minShell?: string;
  /** Code only: the version of the images that it shows. */
  images?: string;
  pub_date?: string;
  notes?: string;
}

export type Verdict = { ok: true } | { ok: false; error: string };

/** The form comes first, so that a malformed manifest is not reported as a forged one. */
export function verifyManifest(manifest: unknown, publicKeyPem = OTA_PUBLIC_KEY): Verdict {
  const fault = validateManifestShape(manifest);
  return fault ? { ok: false, error: fault } : verifySignature(manifest as Manifest, publicKeyPem);
}

/** The first fault, or null. */
export function validateManifestShape(manifest: unknown): string | null {
  if (!isRecord(manifest)) return 'manifest is not an object';
  const { kind, version, url, sha256, size, signature, hash, minShell, images } = manifest;
  if (!isKind(kind)) return `unknown kind "${kind}"`;
  if (!isVersionString(version)) return `bad version "${version}"`;
  if (typeof url !== 'string' || !/^https?:\/\//.test(url)) return 'bad url';
  if (!isDigest(sha256)) return 'bad sha256';
  if (!Number.isInteger(size) || (size as number) <= 0) return 'bad size';
  if (!signature) return 'missing signature';
  if (hash !== undefined && !isDigest(hash)) return 'bad hash';
  if (kind === 'code' && !isVersionString(minShell)) return 'code manifest has no minShell';
  if (kind === 'code' && !isVersionString(images)) return 'code manifest has no images version';
  return null;
}

export function verifySignature(record: { signature?: string }, publicKeyPem = OTA_PUBLIC_KEY): Verdict {
  if (!record.signature) return { ok: false, error: 'missing signature' };
  try {
    if (!publicKeyPem) throw new Error('this build has no OTA_PUBLIC_KEY');
    const matches = verify(null, signedBody(record), publicKeyPem, Buffer.from(record.signature, 'base64'));
    return matches ? { ok: true } : { ok: false, error: 'signature does not match' };
  } catch (error) {
    return { ok: false, error: `signature check failed: ${(error as Error).message}` };
  }
}

export function signManifest<Fields extends object>(manifest: Fields, privateKey: KeyLike): Fields & { signature: string } {
  return { ...manifest, signature: sign(null, signedBody(manifest), privateKey).toString('base64') };
}

/** The one text of a value, whatever the order of its members. */
export function canonicalJSON(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalJSON).join()}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  const names = Object.keys(value).filter((name) => value[name] !== undefined);
  return `{${names.sort().map((name) => `${JSON.stringify(name)}:${canonicalJSON(value[name])}`)}}`;
}

/** Names the content of a pack, however it was zipped. Paths join their folders with "/". */
export function treeHash(entries: { path: string; sha256: string }[]): string {
  const lines = entries.map(({ path, sha256 }) => `${path}\0${sha256}\n`);
  return sha256Of(lines.sort().join(''));
}

export const sha256Of = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex');

export const isKind = (value: unknown): value is PackKind => KINDS.includes(value as PackKind);

export const isDigest = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

const signedBody = (record: object) => Buffer.from(canonicalJSON({ ...record, signature: undefined }));
