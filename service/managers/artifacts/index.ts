import type { FastifyReply } from 'fastify';
import { z } from 'zod';
import { artifactFiles } from '#contract/ai/agent-frames.ts';
import { flag, id, projectId, text } from '#contract/shapes.ts';
import { asJSON } from '../../base/as-json.ts';
import { artifactRoute } from '../../base/embed-hosts.ts';
import { anybody, formPath, inProject, type Manager, signedIn } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { Artifacts, artifactTables } from './Artifacts.ts';
import { FrameKeys, frameKeyTables } from './FrameKeys.ts';
import { sendArtifactPage } from './send-artifact-page.ts';
import { storeArtifact } from './store-artifact.ts';
import { artifactChange } from './write-artifact.ts';

const gone = 'This artifact is not there any more, or opens only for signed-in members of its project.';

interface Wanted {
  readonly cid: string;
  readonly file: string;
  readonly t: string;
  readonly r: number;
  readonly k: string;
  readonly reply: FastifyReply;
}

/** Small applications that the AI writes, and that run on boards. */
export default {
  tables: { ...artifactTables, ...frameKeyTables },
  paths: {
    [`GET ${artifactRoute}` as const]: formPath(
      {
        cid: id,
        file: z.string().regex(/^[\w.-]{1,80}$/),
        t: text.default(''),
        r: z.coerce.number().int().nonnegative().catch(0),
        k: text.default(''),
      },
      anybody((service, wanted) => send(service, wanted)),
    ),
    /** Gives a window with a local file a key, as the service has not opened its project. */
    'POST /call/api/artifacts/key': formPath(
      {},
      signedIn((caller) => ({ key: caller.service.use(FrameKeys).give('', caller) })),
    ),
    /** What a user's own agent has written. It reads the fault of what is refused. */
    'POST /call/api/artifacts/store': formPath(
      { projectId, files: artifactFiles, merge: flag.default(false), ...artifactChange.shape },
      inProject('Editor', (caller, { id }, { reply, ...stored }) => asJSON(reply, () => storeArtifact(caller, id, stored))),
    ),
  },
  copyProject: (service, from, to) => service.use(Artifacts).copy(from.id, to.id),
} satisfies Manager;

/** Sends a file of an application. The data have an address of the service's own, and all else a host without rights. */
async function send(service: Service, wanted: Wanted): Promise<unknown> {
  const { cid, file, t: token, r, k: key, reply } = wanted;
  const isAllowed = service.use(FrameKeys).admits(key, cid, token);
  if (file === 'data.json') {
    const data = isAllowed ? service.use(Artifacts).data(cid, token, r) : undefined;
    if (data === undefined) throw new Refusal(gone, 404);
    return reply.header('Cache-Control', 'no-store').type('application/json').send(data);
  }
  return sendArtifactPage(service, reply, { site: cid, file }, isAllowed ? service.use(Artifacts).page(cid, token, r) : undefined, () => {
    const picture = service.use(Artifacts).picture(cid, token, file, service.use(FrameKeys).sightOf(key));
    if (!picture) throw new Refusal(gone, 404);
    return reply.type(picture.type).header('Content-Length', picture.size).send(picture.read());
  });
}
