import type { Dialog } from '#common/widgets/dialog.ts';
import type { OfferedModels } from '#contract/ai/requests.ts';
import { aiSource } from '../../base/ai-source.ts';

/** The property in which a prompt box keeps its model for each kind of content, with the field of a request that names it. */
export const modelFields = {
  modelType: 'modeltype',
  imageModelType: 'imagemodeltype',
  audioModelType: 'audiomodeltype',
  videoModelType: 'videomodeltype',
  threeDModelType: 'threeDmodeltype',
} as const satisfies Readonly<Record<string, keyof OfferedModels>>;

export type ModelProperty = keyof typeof modelFields;

export const modelNames: Readonly<Record<ModelProperty, string>> = {
  modelType: 'Text model',
  imageModelType: 'Image model',
  audioModelType: 'Audio model',
  videoModelType: 'Video model',
  threeDModelType: '3D model',
};

const special: Readonly<Record<string, ModelProperty>> = {
  image: 'imageModelType',
  sound: 'audioModelType',
  audio: 'audioModelType',
  // A video is made of scenes, which a model for texts writes.
  clip: 'videoModelType',
  '3d_model': 'threeDModelType',
  '3dmodel': 'threeDModelType',
};

/** The kind of model that makes this. */
export const modelPropertyFor = (outputType: string): ModelProperty =>
  Object.hasOwn(special, outputType) ? (special[outputType] as ModelProperty) : 'modelType';

/** What was offered when this window last asked. */
let known: readonly string[] | undefined;

/** An empty choice leaves it to the service, which also chooses itself where a model is gone. */
export const getModelLabel = (id: string): string => (id && known?.includes(id) !== false ? id : 'Auto (Best for task)');

type Offered = Readonly<Partial<Record<ModelProperty, readonly string[]>>>;

/** The models that the servers of the AI offer, by the property that keeps the choice. */
export async function offeredModels(): Promise<Offered> {
  const offered = await aiSource()
    ?.offeredModels()
    .catch(() => undefined);
  if (offered) known = Object.values(offered).flat();
  return Object.fromEntries(Object.entries(modelFields).map(([name, field]) => [name, offered?.[field] ?? []]));
}

/** What a dialog reads the models by, each time it is drawn. It opens at once, and shows them as soon as the servers have answered. */
export function offeredIn(): (dialog: Pick<Dialog<void>, 'redraw'>) => Offered {
  let offered: Offered | undefined;
  return (dialog) => {
    if (offered) return offered;
    void offeredModels().then((models) => {
      offered = models;
      dialog.redraw();
    });
    offered = {};
    return offered;
  };
}
