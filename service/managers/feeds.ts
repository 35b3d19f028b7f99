/*
 * Lets a signed-in user read a feed from another site: `fetchOutside` gets at most 4 MiB of it,
 * and the `readFeed` job of `Beside` turns that into the answer.
 */
import { z } from 'zod';
import { feedPath } from '#contract/feed.ts';
import { Beside } from '../base/Beside.ts';
import { fetchOutside } from '../base/fetch-outside.ts';
import { formPath, type Manager, signedIn } from '../base/manager.ts';

/**
 * The last entry admits other types too.
 */
const accept = 'application/rss+xml, application/atom+xml, application/xml, text/xml, */*';

/** Reads the news feeds that boards show. */
export default {
  paths: {
    [`POST ${feedPath}` as const]: formPath(
      { url: z.string().max(8000) },
      signedIn(async ({ service }, { url }) =>
        service.use(Beside).run('readFeed', await fetchOutside(url, { largest: 4 * 2 ** 20, mayCut: true, accept })),
      ),
    ),
  },
} satisfies Manager;
