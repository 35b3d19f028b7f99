import { z } from 'zod';
import { anybody, form, type Manager } from '../base/manager.ts';
import { sendPage } from '../base/send-page.ts';

const page = (file: string) =>
  form(
    {},
    anybody((service, { reply }) => sendPage(service, reply, file)),
  );

/** Pages for the user's own browser, from the folder of the built pages. */
export default {
  paths: {
    // What people send each other, as "#/board/ID", opens in the application.
    'GET /': page('link-app.html'),
    'GET /signup': page('signup.html'),
    'GET /join': page('join.html'),
    'GET /address': page('address.html'),
    'GET /password': page('password.html'),
    'GET /favicon.ico': page('favicon.ico'),
    'GET /safeurlcheck.jsp': page('safeurlcheck.html'),
    // What an agent reads before it draws a wireframe.
    'GET /call/api/mcpcatalog/wireframe': page('wireframe-widgets.txt'),
    // The signs on download cards, for the visitors of a public link. The build puts images beside the pages.
    'GET /images/common-editor/QZ_DownloadFile_ID/:name': form(
      {
        name: z
          .string()
          .regex(/^\w+\.svg$/)
          .meta({ examples: ['pdf.svg'] }),
      },
      anybody((service, { name, reply }) => sendPage(service, reply, `../images/common-editor/QZ_DownloadFile_ID/${name}`)),
    ),
    'GET /assets/:name': form(
      { name: z.string().regex(/^[\w-][\w.-]*$/) },
      anybody((service, { name, reply }) => sendPage(service, reply, `assets/${name}`)),
    ),
  },
} satisfies Manager;
