import { z } from 'zod';
import { anybody, formPath, type Manager } from '../base/manager.ts';
import { sendAsset, sendBuiltPage } from '../base/send-built-page.ts';
import { Refusal } from '../Refusal.ts';

const page = (file: string) =>
  formPath(
    {},
    anybody((service, { reply }) => sendBuiltPage(service, reply, file)),
  );

/** Pages for the user's own browser, from the folder of the built pages. */
export default {
  paths: {
    // What members send each other, as "#/board/ID", opens in the application.
    'GET /': page('link-app.html'),
    // An application of the same person reads there what no mail brings. From elsewhere nobody sees the folder.
    'GET /outbox': formPath(
      {},
      anybody(({ mails, url }) => {
        if (new URL(url).hostname !== 'localhost') throw new Refusal('There is no such page.', 404);
        return mails.folder;
      }),
    ),
    'GET /signup': page('signup.html'),
    'GET /join': page('join.html'),
    'GET /confirm': page('confirm.html'),
    'GET /address': page('address.html'),
    'GET /password': page('password.html'),
    'GET /favicon.ico': page('favicon.ico'),
    'GET /safeurlcheck.jsp': page('safeurlcheck.html'),
    // What an agent reads before it draws a wireframe.
    'GET /call/api/mcpcatalog/wireframe': page('wireframe-widgets.txt'),
    // The signs on download cards, for the visitors of a public link. The build puts images beside the pages.
    'GET /images/common-editor/QZ_DownloadFile_ID/:name': formPath(
      {
        name: z
          .string()
          .regex(/^\w+\.svg$/)
          .meta({ examples: ['pdf.svg'] }),
      },
      anybody((service, { name, reply }) => sendBuiltPage(service, reply, `../images/common-editor/QZ_DownloadFile_ID/${name}`)),
    ),
    'GET /assets/:name': formPath(
      { name: z.string().regex(/^[\w-][\w.-]*$/) },
      anybody((service, { name, reply }) => sendAsset(service, reply, name)),
    ),
  },
} satisfies Manager;
