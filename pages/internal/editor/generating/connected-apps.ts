import type { ConnectorAnswer } from '#contract/rooms/connected-apps.ts';
import { accountFields } from '#subjects/account/account-fields.ts';
import type { RoomController } from '../room/RoomController.ts';

/** In milliseconds: a mail server takes its time. */
const patience = 120_000;

export const connectedAppOperations = {
  /** Asks for the user's apps, or signs in to one. Rejects with what the user should read. */
  connectorManagerCall(data: object, calltype: string): Promise<ConnectorAnswer> {
    const { id: projectid = '', company: projectclientid = '' } = this.editor.projectObj ?? {};
    const fields = { ...accountFields(), app: this.app, source: this.app, projectid, projectclientid };
    return this.awaitReply<ConnectorAnswer>(
      'con',
      patience,
      (reqid) => this.deliver('connectormanager', { ...fields, calltype, data: { ...data, reqid } }),
      'The connected source did not answer in time.',
    );
  },
} satisfies ThisType<RoomController>;
