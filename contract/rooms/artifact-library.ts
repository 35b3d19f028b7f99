import { z } from 'zod';
import { type ArtifactEntry, artifactScopes } from '../artifact-library.ts';
import { count, flag, id, longText, text } from '../shapes.ts';

const reqid = text.optional();
const artifactId = id;
const scope = z.enum(Object.keys(artifactScopes) as [keyof typeof artifactScopes]);

/** What its card says. */
const details = z.object({
  name: z.string().trim().min(1).max(80),
  description: z.string().max(500),
  tags: z.array(z.string().trim().min(1).max(30)).max(12),
  category: text,
  scope,
});
export type ArtifactDetails = z.output<typeof details>;

/** The application of a tile, by what the tile stores of it. */
const source = {
  sourceCid: id,
  sourceToken: text,
  sourceEntry: text.optional(),
  sourceVersion: text.optional(),
  sourceFlat: flag.optional(),
  sourceRev: count,
  sourceDataRev: count,
};

const call = <Name extends string, Data extends z.ZodRawShape>(calltype: Name, data: Data) =>
  z.looseObject({ calltype: z.literal(calltype), data: z.object({ reqid, ...data }) });

/** What a window sends as `artifactlibrary`. */
export const artifactLibraryCall = z.discriminatedUnion('calltype', [
  call('list', {
    tab: z.enum(['team', 'all']),
    limit: count.max(100),
    offset: count,
    reqSeq: count.optional(),
    sort: text.optional(),
    category: text.optional(),
    excludeCategory: text.optional(),
    search: text.optional(),
    searchCats: z.array(text).max(20).optional(),
  }),
  call('get', { artifactId }),
  call('incrementInstall', { artifactId }),
  call('delete', { artifactId }),
  /** Publishes an application. An id makes it a new version of that entry, or only changes the details where there is no source. */
  call('publish', { artifactId: artifactId.optional(), details, ...source, shot: longText.optional() }),
  call('save', { artifactId, details }),
  call('gensplash', { artifactId, look: text, sourceImage: longText }),
  call('genmeta', {
    name: text,
    purpose: text,
    artifactId: artifactId.optional(),
    shot: longText.optional(),
    ...z.object(source).partial().shape,
  }),
]);

export interface ArtifactLibraryAnswer {
  readonly cmd: 'artifactlibrary';
  readonly calltype: string;
  readonly reqid?: string | undefined;
  readonly reqSeq?: number | undefined;
  readonly artifacts?: readonly ArtifactEntry[];
  /** The categories in which a list has something. */
  readonly categories?: readonly string[];
  readonly artifact?: ArtifactEntry;
  /** What the AI has written for the card. */
  readonly description?: string;
  readonly tags?: readonly string[];
  readonly error?: string;
}
