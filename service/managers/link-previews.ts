import { z } from 'zod';
import { isVideoHost, type LinkPreview, linkPreviewPath } from '#contract/link-preview.ts';
import { type Fetched, fetchedText, fetchOutside } from '../base/fetch-outside.ts';
import { anybody, formPath, type Manager, signedIn } from '../base/manager.ts';
import { shallow } from '../base/shallow.ts';
import { Refusal } from '../Refusal.ts';

const url = z.string().max(8000);

/** What an embedded address needs of the service. */
export default {
  paths: {
    [`POST ${linkPreviewPath}` as const]: formPath(
      { url },
      signedIn((_caller, { url }) =>
        fetchOutside(url, { largest: 2 ** 20, mayCut: true, accept: 'text/html' }).then(describe, ({ message }) => ({ error: message })),
      ),
    ),

    /** The video player asks which site shows it, and a window of the desktop has none to name. */
    'GET /embedpass.jsp': formPath(
      { url },
      anybody((_service, { url, reply }) => {
        const player = URL.canParse(url) ? new URL(url) : undefined;
        if (!player || !/^https?:$/.test(player.protocol) || !isVideoHost(player.hostname)) throw new Refusal('This is no video.');
        reply.type('text/html').header('Content-Security-Policy', "default-src 'none'; style-src 'unsafe-inline'; frame-src https:");
        const source = player.href.replace(/^http:/, 'https:').replace(/[&"<>]/g, (character) => `&#${character.charCodeAt(0)};`);
        return `<!doctype html><title>Video</title><iframe src="${source}" allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
          referrerpolicy="strict-origin" style="position: fixed; inset: 0; width: 100%; height: 100%; border: 0"></iframe>`;
      }),
    ),
  },
} satisfies Manager;

async function describe(page: Fetched): Promise<LinkPreview> {
  if (!/html/i.test(page.type)) return { error: 'This address holds no web page.' };
  const { Parser } = await import('htmlparser2');
  const found = new Map<string, string>();
  const note = (name = '', value = '') => found.has(name.toLowerCase()) || !value || found.set(name.toLowerCase(), value);
  let title: string | undefined;
  let isInTitle = false;
  const handler = shallow({
    onopentag(tag, { property, name, content, rel = '', href }) {
      isInTitle = tag === 'title' && title === undefined;
      if (tag === 'meta') note(property ?? name, content);
      if (tag === 'link' && /(^|\s)icon(\s|$)/i.test(rel)) note('<icon>', href);
    },
    ontext(text) {
      if (isInTitle) title = (title ?? '') + text;
    },
    onclosetag() {
      isInTitle = false;
    },
  });
  new Parser(handler).end(fetchedText(page));
  const tidy = (text = '') => text.replace(/\s+/g, ' ').trim().slice(0, 500);
  const named = found.get('<icon>') ?? '/favicon.ico';
  const icon = URL.canParse(named, page.url.href) ? new URL(named, page.url).href : '';
  return {
    icon: /^https?:/.test(icon) ? icon : '',
    ogTitle: tidy(found.get('og:title') ?? title),
    metaDesc: tidy(found.get('description') ?? found.get('og:description')),
  };
}
