import { artifactFiles } from '#contract/ai/agent-frames.ts';
import { needsProject } from '#service/ai/model/problems.ts';
import type { Desk } from '#service/ai/Requests.ts';
import { shrunkForModel } from '#service/managers/ai/pictures.ts';
import { Refusal } from '#service/Refusal.ts';
import type { Board } from './Board.ts';

/** The pictures and applications of a board: the service keeps them. A file of this machine has none. */
export function deskOf(boardNow: () => Board, signal: AbortSignal): Desk {
  const require = () => {
    if (boardNow().isFile) throw new Refusal(needsProject);
  };
  const draw: Desk['draw'] = async ({ prompt, userPrompt = prompt }) => {
    require();
    const slot = { id: userPrompt, prompt: userPrompt, width: 1024, height: 1024, ck: `prompt:${userPrompt}` };
    const [asset] = Object(await boardNow().call('pictures', { slots: [slot] }, signal)).items ?? [];
    if (!asset?.imageID) throw new Refusal('The picture could not be drawn.');
    return { ...asset };
  };
  return {
    require,
    draw,
    async sketch(data) {
      const { url } = await draw(data);
      return (await boardNow().call('read-picture', { url: String(url) }, signal)) as string;
    },
    read: (address) => readBoardPicture(boardNow(), address, signal),
    readArtifact: async (version) => artifactFiles.parse(await boardNow().call('read-artifact', { version }, signal)),
    storeArtifact: async (stored) => ({ ...Object(await boardNow().call('artifact', stored, signal)) }),
  };
}

/** What a picture shows, small enough for a model. The board fetches what does not come along. */
export async function readBoardPicture(board: Board, address: string, signal: AbortSignal): Promise<Uint8Array> {
  const data = address.startsWith('data:') ? address : String(await board.call('read-picture', { url: address }, signal));
  return shrunkForModel(Buffer.from(data.slice(data.indexOf(',') + 1), 'base64'));
}
