import { z } from 'zod';
import { projectId } from '#contract/shapes.ts';
import { webVideoPath } from '#contract/web-video.ts';
import { fetchOutside } from '../base/fetch-outside.ts';
import { formPath, inProject, type Manager } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';

/** In bytes. The library of a project takes no larger file. */
const largest = 50e6;

/** Fetches videos of the web for users who may put them into a project. */
export default {
  paths: {
    [`POST /${webVideoPath}` as const]: formPath(
      { project: projectId, url: z.string().max(8000) },
      inProject('Editor', async (caller, _project, { url, reply }) => {
        if (!/^https:/i.test(url) && process.env.QZ_FETCH_PRIVATE !== 'true') throw new Refusal('This is no safe web address.');
        caller.service.gate.holdContent(reply, caller, largest);
        const { body } = await fetchOutside(url, { largest, patience: 120_000, accept: 'video/mp4, video/webm, video/*' });
        return reply.type(typeOf(body)).header('X-Content-Type-Options', 'nosniff').header('Cache-Control', 'no-store').send(body);
      }),
    ),
  },
} satisfies Manager;

/** The type of a video by its first bytes, whatever the other host calls it. */
function typeOf(body: Buffer): string {
  if (body.toString('latin1', 4, 8) === 'ftyp') return body.toString('latin1', 8, 10) === 'qt' ? 'video/quicktime' : 'video/mp4';
  if (body.toString('hex', 0, 4) === '1a45dfa3') return 'video/webm';
  throw new Refusal('This address holds no video.');
}
