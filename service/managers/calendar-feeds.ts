/*
 * Fetches the calendar at the address that a signed-in user gives, has it unfolded by `Beside` and
 * replies with plain text.
 */
import { z } from 'zod';
import { Beside } from '../base/Beside.ts';
import { fetchOutside } from '../base/fetch-outside.ts';
import { formPath, type Manager, signedIn } from '../base/manager.ts';

/** Reads an iCalendar feed for a calendar, whose window may not ask other sites. */
export default {
  paths: {
    'GET /icalproxy.jsp': formPath(
      { url: z.string().max(8000) },
      signedIn(async ({ service }, { url, reply }) => {
        const address = url.trim().replace(/^webcals?:/i, 'https:');
        const feed = await fetchOutside(address, { largest: 10 * 2 ** 20, accept: 'text/calendar, */*' });
        // With this type and `nosniff`, a browser does not run foreign content as a page of this
        // origin.
        reply.type('text/plain; charset=utf-8').header('X-Content-Type-Options', 'nosniff').header('Cache-Control', 'no-store');
        return service.use(Beside).run('unfoldCalendar', feed);
      }),
    ),
  },
} satisfies Manager;
