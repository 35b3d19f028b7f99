import { randomUUID } from 'node:crypto';
import type { ModelMessage } from 'ai';
import { z } from 'zod';
import { clamp } from '#contract/clamp.ts';
import { cutText } from '#contract/cut-text.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import { id } from '#contract/shapes.ts';
import { codeIn } from '../../ai/coding/write-code.ts';
import { WrongForm } from '../../ai/lines/lines.ts';
import { linesOfText, textOfLines } from '../../ai/lines/text-lines.ts';
import { withContent } from '../../ai/model/Model.ts';
import { inPlaceOf, ModelRefusal } from '../../ai/model/problems.ts';
import type { AgentAsking, AnyAsking, WindowAsking } from '../../ai/Requests.ts';
import type { ContentLines } from '../../ai/writer.ts';
import { changeByLines, modelInstructions } from '../../ai/writers.ts';
import { inTime } from '../../base/in-time.ts';
import { Refusal } from '../../Refusal.ts';
import { ArtifactLibrary } from '../artifact-library/ArtifactLibrary.ts';
import { brandOf } from '../brand-kits/brand-of.ts';
import { Artifacts, type StoredArtifact, type WrittenArtifact } from './Artifacts.ts';
import { faultIn } from './faults.ts';

/** What a window says besides of the application that is to be changed. */
export const artifactChange = z.object({
  cid: id.optional(),
  modify: z.boolean().optional(),
  dataOnly: z.boolean().optional(),
  revert: z.boolean().optional(),
  artifactRev: z.int().catch(0),
  artifactDataRev: z.int().catch(0),
  artifactToken: z.string().optional(),
  artifactState: z.string().optional(),
  artifactPath: z.string().optional(),
});

/** The time between two reports of the unfinished page to the window, in milliseconds. */
const pause = 250;

/**
 * Writes an application, changes it, or takes it back to what the AI made before. Answers the fields of its tile, or refuses with a code.
 */
export async function writeArtifact(asking: AnyAsking): Promise<Record<string, unknown>> {
  const { data: wanted, success } = artifactChange.safeParse({ ...asking.data, ...Object(asking.data.modifyData) });
  if (!success) throw new Refusal('missing-ids');
  if (asking.desk) return writeForDesk(asking, wanted);
  const { caller, projectId } = asking;
  const artifacts = caller.service.use(Artifacts);
  const { cid = randomUUID(), artifactRev: rev, artifactDataRev: dataRev } = wanted;
  const answer = await artifacts.change(cid, async () => {
    if (wanted.revert) {
      const previous = artifacts.previous(projectId, cid, { rev, dataRev });
      if (!previous) throw new Refusal('no-prev');
      return { ...tileFields(previous, artifacts.version(projectId, cid, { rev, dataRev })), modify: true };
    }
    const known = wanted.modify ? artifacts.present(projectId, cid, wanted) : undefined;
    const before = known ?? (wanted.modify ? await publishedAt(asking, wanted.artifactPath) : undefined);
    if (wanted.modify && !before) throw new Refusal('missing-ids');
    const written = await write(asking, wanted, before);
    asking.signal.throwIfAborted();
    caller.project(projectId, 'Editor');
    return { ...tileFields(artifacts.add(projectId, cid, written, known), before), ...kindOf(wanted) };
  });
  if (!answer) throw new Refusal('busy');
  return answer;
}

type Change = z.output<typeof artifactChange>;

/** What was installed from the library: its change is the project's own. */
async function publishedAt({ caller, projectId }: WindowAsking, path = ''): Promise<WrittenArtifact | undefined> {
  const [, id = '', version] = /^artifact-lib\/([\w-]+)\/(\d+)$/.exec(path) ?? [];
  return id ? caller.service.use(ArtifactLibrary).source(caller.user, id, Number(version), projectId) : undefined;
}

/** The user's own agent writes it, and the board has it stored. */
async function writeForDesk(asking: AgentAsking, wanted: Change): Promise<Record<string, unknown>> {
  const { desk } = asking;
  desk.require();
  const { cid = '', artifactToken = '', artifactRev, artifactDataRev, modify: merge = false } = wanted;
  const version = { cid, artifactToken, artifactRev, artifactDataRev };
  const files = merge ? await desk.readArtifact(version) : {};
  const before = merge ? { ...readWrittenArtifact(files['index.html'] ?? ''), data: files['data.json'] ?? '' } : undefined;
  const { page, data } = await write(asking, wanted, before);
  const stored = await desk.storeArtifact({
    version,
    merge,
    files: { ...(!wanted.dataOnly && { 'index.html': page }), 'data.json': data },
  });
  return { ...stored, ...kindOf(wanted) };
}

/** What people share stays when their application is changed. */
const kindOf = ({ modify = false, dataOnly = false }: Change) => ({ modify, ...(modify && dataOnly && { artifactDataOnly: true }) });

const write = (asking: AnyAsking, { dataOnly, artifactState }: Change, before?: WrittenArtifact): Promise<WrittenArtifact> =>
  before && dataOnly ? writeData(asking, before, artifactState) : writePage(asking, before);

/** What has not changed since `before` is left out: the user may have given the tile another title and size. */
export function tileFields(version: StoredArtifact, before?: WrittenArtifact): Record<string, unknown> {
  const { cid, token, rev, dataRev, uses3d, title, width, height, data } = version;
  const hasOtherSize = width !== before?.width || height !== before.height;
  return {
    cid,
    artifactCid: cid,
    artifactPath: `artifact/${cid}`,
    artifactEntry: 'index.html',
    artifactToken: token,
    artifactRev: rev,
    artifactDataRev: dataRev,
    artifactUses3d: uses3d,
    artifactUiRev: rev,
    artifactFormat: 1,
    ...(title !== before?.title && { artifactTitle: title }),
    ...(hasOtherSize && { artifactWidth: width, artifactHeight: height }),
    artifactDataHint: Object.keys(data ? JSON.parse(data) : {}).join(', '),
  };
}

/** What the model minds besides: the skill and the brand that the user has applied. */
const moreFor = (asking: AnyAsking): string => [asking.data.instructions, brandOf(asking, 'artifact')?.words].filter(Boolean).join('\n\n');

async function writePage(asking: AnyAsking, before?: WrittenArtifact): Promise<WrittenArtifact> {
  const { model, data, signal, tellProgress } = asking;
  const { userPrompt: words = data.prompt, content = '', modeltype } = data;
  if (before) {
    const { page } = await changeByLines(model, 'artifact', changingPage, {
      asked: 'QZ_Artifact_ID',
      ...{ words, content, data, signal, present: withData(before), instructions: moreFor(asking) },
      tell: (letters) => tellProgress?.(letters),
      ...(modeltype && { model: modeltype }),
    });
    return readWrittenArtifact(String(page));
  }
  const { instructions } = await modelInstructions('artifact');
  const history = [{ role: 'user', content: withContent({ content, words }) } as const];
  const told = [instructions, 'Answer with the page and nothing else.', moreFor(asking)].filter(Boolean).join('\n\n');
  const write = async (more: readonly ModelMessage[]): Promise<string> => {
    let text = '';
    let last = 0;
    for await (const said of model.talk({ model: modeltype, signal, instructions: told, history: [...history, ...more] })) {
      if (said.type !== 'text') continue;
      text += said.text;
      if (performance.now() - last < pause) continue;
      last = performance.now();
      tellProgress?.(text.length);
    }
    return codeIn(text);
  };
  const first = await write([]);
  const fault = faultIn(first);
  if (!fault) return readWrittenArtifact(first);
  const second = await write([
    { role: 'assistant', content: first },
    { role: 'user', content: `${unfit(fault)} Write the whole page again without that.` },
  ]);
  if (faultIn(second)) throw new ModelRefusal('unusable');
  return readWrittenArtifact(second);
}

const unfit = (fault: string) => `This page does not run: ${fault}.`;

/** A page that could not run is no change. */
const changingPage = {
  as: 'lines',
  read: linesOfText,
  write(changed: ContentLines) {
    const page = textOfLines(changed);
    const fault = faultIn(page);
    if (fault) throw new WrongForm(unfit(fault));
    return { page };
  },
} as const;

const dataBlock = /(?<![ \t])[ \t]*<script\b(?=[^<>]*\bid=["']data["'])[^<>]*>([\s\S]*?)<\/script>[ \t]*\n?/i;

/** The page as the model has written it. */
function withData({ page, data }: WrittenArtifact): string {
  const block = data && `<script type="application/json" id="data">${data}</script>\n`;
  return /<\/head>/i.test(page) ? page.replace(/<\/head>/i, (end) => block + end) : block + page;
}

/** Takes out of a page what is stored beside it. What has no tags is none: a model has said why. */
export function readWrittenArtifact(text: string): WrittenArtifact {
  if (!/<script\b/i.test(text) && !/<\w[^<>]*>/.test(text)) throw inPlaceOf(text);
  const [block = '', written = ''] = inTime(() => dataBlock.exec(text)) ?? [];
  const [, title = ''] = /<title>([^<]*)<\/title>/i.exec(text) ?? [];
  const [, width = 480, height = 420] = /<meta\b(?=[^<>]*name=["']size["'])[^<>]*content=["'](\d+)\D+(\d+)/i.exec(text) ?? [];
  return {
    page: text.replace(block, ''),
    data: dataIn(written),
    title: cutText(title.replaceAll(/\s+/g, ' ').trim(), 80) || 'Artifact',
    width: clamp(Number(width), 200, 1600),
    height: clamp(Number(height), 120, 1200),
    uses3d: /\b(?:from|import)\s*(?:\(\s*)?["']three["']/.test(text),
    isPrototype: false,
  };
}

/** Data that is no JSON is none, and the page shows what it has without. */
function dataIn(text: string): string {
  try {
    const data: unknown = JSON.parse(text);
    return isRecord(data) && Object.keys(data).length > 0 ? JSON.stringify(data) : '';
  } catch {
    return '';
  }
}

/** The model fills the same shape anew; the page stays to the letter. What people have changed since is what it reads. */
async function writeData(asking: AnyAsking, before: WrittenArtifact, state = '{}'): Promise<WrittenArtifact> {
  const { model, data, signal } = asking;
  if (!before.data) throw new Refusal('This artifact has no content apart from its code. Change the artifact itself.');
  const first: Record<string, unknown> = JSON.parse(before.data);
  const shared: Readonly<Record<string, unknown>> = Object(parsedJSON(state));
  const present = Object.fromEntries(Object.entries(first).map(([key, value]) => [key, Object.hasOwn(shared, key) ? shared[key] : value]));
  const request = {
    instructions: [(await modelInstructions('artifact-data')).instructions, data.instructions].filter(Boolean).join('\n\n'),
    words: data.userPrompt ?? data.prompt,
    content: JSON.stringify(present),
    signal,
  };
  const answer = await model.fill(shapeOf(present), { ...request, ...(data.modeltype && { model: data.modeltype }) });
  return { ...before, data: JSON.stringify(answer) };
}

/** What has the form of this value. */
function shapeOf(value: unknown): z.ZodType {
  if (Array.isArray(value)) return z.array(value.length > 0 ? shapeOf(value[0]) : z.string());
  if (isRecord(value)) return z.object(Object.fromEntries(Object.entries(value).map(([key, each]) => [key, shapeOf(each)])));
  if (typeof value === 'number') return z.number();
  return typeof value === 'boolean' ? z.boolean() : z.string();
}
