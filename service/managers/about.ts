import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ServiceAbout } from '#contract/service-about.ts';
import { anybody, formPath, type Manager } from '../base/manager.ts';
import { Newcomers } from './account/Newcomers.ts';

/** What applications ask before somebody signs in. */
export default {
  paths: {
    'GET /about': formPath(
      {},
      anybody(async (service): Promise<ServiceAbout> => {
        // The build names its version beside the pages.
        const release = service.pagesFolder && (await readFile(join(service.pagesFolder, '..', 'package.json'), 'utf8').catch(() => ''));
        const { version = '' } = JSON.parse(release || '{}');
        return { product: 'Quazel', version, takesNewcomers: service.use(Newcomers).areWelcome, mail: service.mails.state };
      }),
    ),
  },
} satisfies Manager;
