import { type BoxState, type ClipPart, clipPaths, type NewClip } from '#contract/clips.ts';

/** The service that keeps the user's clips, and the key that lets this browser add some. */
export interface BoxConnection {
  /** The address of the service, with a slash at its end. */
  readonly service: string;
  readonly key: string;
}

/** Reads a key that the user has pasted; undefined for a text that is none. */
export function readKey(text: string): BoxConnection | undefined {
  const [service = '', key = ''] = text.trim().split('#');
  return /^https?:\/\/[^/]+\/$/.test(service) && key ? { service, key } : undefined;
}

/** Connects this browser to the user's clips. Rejects when the service does not know the key. */
export async function connectBox(connection: BoxConnection): Promise<BoxState> {
  const state = await askState(connection);
  await chrome.storage.local.set({ connection });
  return state;
}

export const disconnect = (): Promise<void> => chrome.storage.local.remove('connection');

/** Reads the state of the user's clips; undefined while this browser has no key. */
export async function readBoxState(): Promise<BoxState | undefined> {
  const connection = await findConnection();
  return connection && askState(connection);
}

/** Brings the board to the front that the user had open last. A recording that is named becomes a video there. */
export async function openBoard(clip?: string): Promise<void> {
  const connection = await findConnection();
  if (connection) await post(connection, clipPaths.open, JSON.stringify({ key: connection.key, clip }));
}

/** Sends a clip to the service. Its contents go first: a clip shows once it is whole. */
export async function sendClip(
  clip: NewClip,
  parts: Partial<Record<ClipPart, Blob | undefined>>,
  given?: BoxConnection,
): Promise<BoxState> {
  const connection = given ?? (await findConnection());
  if (!connection) throw new Error(notConnected);
  for (const [part, content] of Object.entries(parts)) {
    if (!content) continue;
    const form = new FormData();
    for (const [name, value] of Object.entries({ key: connection.key, uid: clip.uid, part })) form.set(name, value);
    form.set('fileToUpload', content, part);
    await post(connection, clipPaths.part, form);
  }
  return (await post(connection, clipPaths.add, JSON.stringify({ key: connection.key, clip }))).json();
}

const askState = async (connection: BoxConnection): Promise<BoxState> => {
  const { version } = chrome.runtime.getManifest();
  return (await post(connection, clipPaths.state, JSON.stringify({ key: connection.key, version }))).json();
};

export const notConnected = 'This browser is not connected to Quazel.';

export const findConnection = async (): Promise<BoxConnection | undefined> =>
  (await chrome.storage.local.get('connection')).connection as BoxConnection | undefined;

async function post({ service }: BoxConnection, path: string, body: BodyInit): Promise<Response> {
  const response = await fetch(service + path, { method: 'POST', body }).catch(() => undefined);
  if (!response) throw new Error('Quazel does not answer. Is it open?');
  if (!response.ok) throw new Error(await response.text());
  return response;
}
