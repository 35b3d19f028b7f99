import type { OfferedModels } from '#contract/ai/requests.ts';
import { namesInSetting } from '../media/Media.ts';
import type { Model } from './Model.ts';
import { listModels } from './servers.ts';

/** What the user can choose among, for each kind of content. A kind without a server has none. */
export async function findOfferedModels(model: Model): Promise<OfferedModels> {
  const { QZ_AI_PICTURES: pictures = 'off', QZ_AI_PICTURES_KEY, QZ_AI_MEDIA } = process.env;
  const drawing = pictures === 'off' ? [] : await listModels(pictures.replace(/\/+$/, ''), AbortSignal.timeout(3000), QZ_AI_PICTURES_KEY);
  const set = (name: string) => (QZ_AI_MEDIA ? namesInSetting(process.env[name]) : []);
  return {
    modeltype: [...(await model.list())],
    imagemodeltype: drawing ?? [],
    audiomodeltype: set('QZ_AI_SOUND_MODEL'),
    videomodeltype: set('QZ_AI_VIDEO_MODEL'),
    threeDmodeltype: set('QZ_AI_3D_MODEL'),
  };
}
