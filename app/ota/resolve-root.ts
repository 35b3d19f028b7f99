/*
 * Decides at a start whether an installed code pack or the shell's own code runs, and which images
 * go with it. `resolveRoot` does so within one `changeState`, so adopting a pack, falling back and
 * switching images are written together. Each candidate has to pass `findUsablePack`, which also
 * demands that its images are there. If none passes, the application folder of the shell is the
 * root.
 */
import { join } from 'node:path';
import { compareVersions } from '#contract/versions.ts';
import { linkDir, readJSON } from './disk.ts';
import type { Manifest } from './ota-core.ts';
import {
  type Builtin,
  changeState,
  installedPackFolder,
  MANIFEST_FILE,
  packIsComplete,
  type StoreState,
  shellImagesDirName,
} from './pack-store.ts';

/** A shell and its pack store. */
export interface Installation {
  appDir: string;
  dataDir: string;
  shellVersion: string;
  builtin: Builtin;
}

export interface ResolvedRoot {
  /** Holds `node/`, `pages/` and `images/`. */
  root: string;
  source: 'ota' | 'shell';
  codeVersion: string;
  imagesVersion: string;
}

/** Chooses the code to run; a pack that waits becomes the active one. */
export function resolveRoot(installation: Installation): ResolvedRoot {
  const { dataDir, shellVersion } = installation;
  return changeState(dataDir, shellVersion, (state) => {
    const { active, pending, previous } = state;
    const find = (version: string | null) => findUsablePack(installation, state, version);
    // A waiting pack that is not usable is skipped here and forgotten below, and the active one
    // stays. With 1.1 active and 1.2 waiting, 1.2 becomes active, 1.1 previous, and the count of
    // starts begins at 0.
    if (pending.code !== active.code && find(pending.code)) {
      [previous.code, active.code] = [active.code, pending.code];
      state.boot = { starts: 0 };
    }
    state.pending = { code: null, images: null };
    state.shellVersion = shellVersion;
    // Goes back one step at most: the previous pack is taken if it is still usable, otherwise
    // null, which means the shell. `previous` is emptied either way, so the same pack is not tried
    // twice.
    if (!find(active.code)) {
      [active.code, previous.code] = [find(previous.code) ? previous.code : null, null];
      state.boot = null;
    }
    const pack = find(active.code);
    // The images follow the code, forward and back.
    const images = pack && pack.imagesVersion !== installation.builtin.images.version ? pack.imagesVersion : null;
    // Null stands for the shell's images. The old value moves to `previous` only on a change, or a
    // second start would overwrite it with the current one.
    if (images !== active.images) [previous.images, active.images] = [active.images, images];
    if (!pack) return shellRoot(installation);
    // Linked anew at each start, since the shell's images may have moved from the application
    // folder to their copy. If this throws, `changeState` writes nothing and the state on disk
    // stays as it was.
    linkDir(join(pack.root, 'images'), imagesFolder(installation, pack.imagesVersion));
    return pack;
  });
}

export function shellRoot({ appDir, builtin }: Installation): ResolvedRoot {
  return { root: appDir, source: 'shell', codeVersion: builtin.code.version, imagesVersion: builtin.images.version };
}

export function hasImages({ dataDir, builtin }: Installation, version: string): boolean {
  return version === builtin.images.version || packIsComplete(installedPackFolder(dataDir, 'images', version));
}

export function imagesFolder({ appDir, dataDir, shellVersion, builtin }: Installation, version: string): string {
  if (version !== builtin.images.version) return installedPackFolder(dataDir, 'images', version);
  const copy = installedPackFolder(dataDir, 'images', shellImagesDirName(shellVersion));
  // A shell that was installed a moment ago has not made its copy yet.
  return packIsComplete(copy) ? copy : join(appDir, 'images');
}

function findUsablePack(installation: Installation, { bad }: StoreState, version: string | null): ResolvedRoot | undefined {
  const { dataDir, shellVersion, builtin } = installation;
  // A newer shell overtakes the packs of the one before.
  if (!version || bad.code.includes(version) || compareVersions(version, builtin.code.version) <= 0) return undefined;
  const root = installedPackFolder(dataDir, 'code', version);
  // A missing manifest becomes an empty object, which is refused below at the latest for naming no
  // images.
  const { minShell, images } = (readJSON(join(root, MANIFEST_FILE)) ?? {}) as Partial<Manifest>;
  if (!packIsComplete(root) || compareVersions(minShell, shellVersion) > 0) return undefined;
  if (!images || bad.images.includes(images) || !hasImages(installation, images)) return undefined;
  return { root, source: 'ota', codeVersion: version, imagesVersion: images };
}
