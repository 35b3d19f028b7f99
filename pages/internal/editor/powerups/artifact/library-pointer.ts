import type { ArtifactEntry } from '#contract/artifact-library.ts';
import type { ArtifactPointer } from '#contract/powerups/artifact/record.ts';

/** Leads to the published copy, which never changes. */
export const pointerTo = ({ id: libId, version, entry, token, hasData }: ArtifactEntry): ArtifactPointer => ({
  source: 'library',
  libId,
  version,
  entry: entry || 'index.html',
  token,
  hasData,
  path: `artifact-lib/${libId}/${version}`,
  cid: '',
  rev: 0,
  dataRev: 0,
});
