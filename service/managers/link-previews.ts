/*
 * Serves two paths for embedded addresses. The first fetches an HTML page within a limit of 2 **
 * 20 and has Beside describe it; when either step rejects, the caller gets an answer with an error
 * sentence instead of a failed request. The second builds a small page around a video frame, for
 * known video hosts only.
 */
import { z } from 'zod';
import { isVideoHost, linkPreviewPath } from '#contract/link-preview.ts';
import { Beside } from '../base/Beside.ts';
import { fetchOutside } from '../base/fetch-outside.ts';
import { anybody, formPath, type Manager, signedIn } from '../base/manager.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';

const url = z.string().max(8000);

/** What an embedded address needs of the service. */
export default {
  paths: {
    [`POST ${linkPreviewPath}` as const]: formPath(
      { url },
      signedIn(({ service }, { url }) =>
        fetchOutside(url, { largest: 2 ** 20, mayCut: true, accept: 'text/html' })
          .then((page) => service.use(Beside).run('describePage', page))
          .catch((error) => ({ error: sentenceOf(error) })),
      ),
    ),

    /** The video player asks which site shows it, and a window of the desktop has none to name. */
    'GET /embedpass.jsp': formPath(
      { url },
      anybody((_service, { url, reply }) => {
        const player = URL.canParse(url) ? new URL(url) : undefined;
        if (!player || !/^https?:$/.test(player.protocol) || !isVideoHost(player.hostname)) throw new Refusal('This is no video.');
        reply.type('text/html').header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; frame-src https:");
        // The address lands in a quoted attribute, so characters that could end it or start markup
        // become numeric references: "&" turns into "&#38;". The scheme is raised to https because
        // the policy above lets frames load from nothing else.
        const source = player.href.replace(/^http:/, 'https:').replace(/[&"<>]/g, (character) => `&#${character.charCodeAt(0)};`);
        return `<!doctype html><title>Video</title><iframe src="${source}" allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
          referrerpolicy="strict-origin" style="position: fixed; inset: 0; width: 100%; height: 100%; border: 0"></iframe>`;
      }),
    ),
  },
} satisfies Manager;
