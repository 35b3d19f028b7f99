import { z } from 'zod';
import { text } from '#contract/shapes.ts';
import { anybody, formPath, type Manager, signedIn } from '../../base/manager.ts';
import { Pushes, pushTables } from './Pushes.ts';

const subscription = z.object({ endpoint: text, keys: z.object({ p256dh: text, auth: text }) });

export default {
  tables: pushTables,
  paths: {
    'GET /call/api/push/key': formPath(
      {},
      anybody((service) => {
        const key = service.use(Pushes).keys?.publicKey;
        return key ? { success: true, key } : { success: false };
      }),
    ),
    'POST /call/api/push/subscribe': formPath(
      { subscription },
      signedIn(({ service, user }, { subscription }) => service.use(Pushes).subscribe(user.username, subscription)),
    ),
    'POST /call/api/push/unsubscribe': formPath(
      { endpoint: text },
      signedIn(({ service, user }, { endpoint }) => service.use(Pushes).unsubscribe(user.username, endpoint)),
    ),
    /** The push worker has no sign-in. */
    'POST /call/api/push/rotate': formPath(
      { oldEndpoint: text, oldAuth: text, subscription },
      anybody((service, { oldEndpoint, oldAuth, subscription }) => ({
        success: service.use(Pushes).rotate(oldEndpoint, oldAuth, subscription),
      })),
    ),
  },
} satisfies Manager;
