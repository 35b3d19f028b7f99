import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';

const controller = new Lazy('aiConnectorsController', async () => (await import('./AIConnectors.ts')).AIConnectors);
const open = controller.run((connectors) => connectors.open());

/** Prompts that draw on the apps of the user. */
export const connectedApps: Feature = {
  controller,
  joined({ EDITOR }) {
    // The board was made to be begun with an app.
    if (EDITOR && qz_main.AIMODESHOT?.dialog === 'connectors') open();
  },
  receivers: {
    connectormanager({ reqid, apps, ...answer }: ConnectorAnswer) {
      if (reqid) qz_main.rtc?.replies.get(reqid)?.({ ...answer, apps, reqid } as ConnectorAnswer);
      else if (apps) qz_main.aiConnectorsController?.ingestListing(apps);
    },
  },
};
