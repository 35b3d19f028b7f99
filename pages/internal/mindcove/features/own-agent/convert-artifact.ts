/*
 * Moves the files of an artifact between a local agent and the service. Writing posts the files
 * first and then decides where the result shows: in the tile they belong to, or through the draw
 * callback if there is none on a page. Reading fetches the stored sources by the token and
 * revisions of a version. Both take an explicit version before the one that the tile holds.
 */
import { withFrameKey } from '#common/frame-key.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { postAsUser } from '#common/remote.ts';
import type { ArtifactFiles, ArtifactVersion, ToolFrame } from '#contract/ai/agent-frames.ts';
import { artifactCompByCid } from '#editor/generating/show-artifact.ts';
import { mcpTransforms } from '#editor/generating/stored-actions.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

type Frame = Extract<ToolFrame, { t: 'artifact' }>;
type ReadFrame = Extract<ToolFrame, { t: 'read-artifact' }>;

/** Stores an application that the agent has written, and shows it in its tile or beside what is there. Answers the ids of the tiles. */
export async function convertArtifact(
  editor: BoardController,
  { cid, version, merge, files }: Frame,
  draw: (gdata: ReturnType<typeof mcpTransforms.artifact>) => Promise<unknown>,
): Promise<unknown> {
  // An unknown cid throws here, before anything is stored.
  const tile = tileOf(editor, cid);
  // The version's fields are spread first, so projectId, merge and files win over fields of the
  // same name. Without version and tile the spread adds nothing.
  const stored = await store({ ...(version ?? versionOf(tile)), projectId: editor.projectObj?.id, merge, files }, merge);
  // A caller that brought its own version gets the raw reply, and no tile is touched.
  if (version) return stored;
  const envelope = mcpTransforms.artifact(JSON.stringify(stored));
  // Read after the wait for the service, since the tile can have left its page during it.
  const page = tile?.onPage;
  // The user may have deleted it meanwhile.
  if (!page) return draw(envelope);
  // Other data is first of all what people see of it again.
  const artifactDataOnly = merge && !files['index.html'];
  // A merge of just data.json gives artifactDataOnly true; with a non-empty index.html it is
  // false.
  const data = { ...Object(envelope.data), modify: merge, artifactDataOnly };
  // The window may show another page by now.
  QZ_ChangeManager.edit([tile], () => tile.sendGenText({ data }), { page });
  return 'It is changed.';
}

/** The files of an application as they were written. */
export async function readArtifactFiles(editor: BoardController, { cid, version }: ReadFrame): Promise<ArtifactFiles> {
  const { cid: id, artifactToken: token, artifactRev, artifactDataRev } = version ?? versionOf(tileOf(editor, cid)) ?? {};
  // Neither a version nor a tile with a stored artifact: the answer is empty, without a request.
  if (!id || !token) return {};
  const read = async (file: string, revision = 0) => {
    const address = `${QZ_Global.getNodeServerURL()}/artifact/${encodeURIComponent(id)}/${file}`;
    const reply = await fetch(withFrameKey(`${address}?${new URLSearchParams({ t: token, r: String(revision) })}`));
    if (!reply.ok) throw new Error('This artifact cannot be read.');
    return reply.text();
  };
  return {
    'index.html': await read('source.txt', artifactRev),
    ...(artifactDataRev && { 'data.json': await read('data.json', artifactDataRev) }),
  };
}

const versionOf = (tile: QZ_Artifact_ID | undefined): Partial<ArtifactVersion> | undefined => tile?.getModifyPrompt('').modifyData;

/**
 * No cid means no tile, which is no error; a cid that matches nothing, or comes while there is no
 * page, throws.
 */
function tileOf({ page }: BoardController, cid = ''): QZ_Artifact_ID | undefined {
  const tile = page && cid ? artifactCompByCid(page, cid) : undefined;
  if (cid && !tile) throw new Error(`There is no artifact "${cid}" on the board.`);
  return tile as QZ_Artifact_ID | undefined;
}

/** The agent hears the service's own words, by which it can mend its files. */
async function store(fields: object, merge: boolean): Promise<unknown> {
  // A request that fails outright becomes undefined, and ends below as "server unreachable".
  const reply = await postAsUser('/call/api/artifacts/store', fields).catch(() => undefined);
  if (reply?.ok) return reply.json();
  const text = (await reply?.text().catch(() => '')) ?? '';
  const fault = faultIn(text);
  if (!fault) throw new Error(`Artifact storage failed: ${text || reply?.statusText || 'server unreachable'}`);
  throw new Error(
    merge
      ? `The change was rejected and the stored artifact is unchanged: ${fault}. Fix exactly the spot named, then send the merge again with the corrected files.`
      : `The artifact was rejected and NOTHING was stored: ${fault}. Fix exactly the spot named, then call the tool again with the COMPLETE bundle (every file you sent, with only that spot changed) — never a single file with merge, since there is nothing stored to merge into.`,
  );
}

/**
 * Takes the error out of a JSON reply: {"error":"Bad tag"} gives "Bad tag". Text that is no JSON
 * gives '', so store() reports the raw text instead.
 */
function faultIn(text: string): string {
  try {
    return String(JSON.parse(text).error ?? '');
  } catch {
    return '';
  }
}
