/*
 * Builds the toolbar and the settings panel of a 3D model on top of those that players share. Both
 * use the same property objects, which read from the first selected model. The two flags are
 * written to the whole selection, while the view, the animation, the camera and the making of a
 * model from a picture concern the first one alone. That last path leads from the image picker to
 * a request to the AI, whose failure is told to the user.
 */
import { tellProblem } from '#common/problems.ts';
import { offersAI, requireAI } from '#common/utils/ai.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { alert } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import type { Generated } from '../../components/base/GeneratingToolbar.ts';
import { dropDown, type Property, switchBox, toggleButton, toolButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { menuTool } from '../base/PowerUpToolbar.ts';
import { PlayerPanel, PlayerToolbar } from './panels.ts';
import type { QZ_3DModelViewer_ID } from './QZ_3DModelViewer_ID.ts';
import { type ViewType, viewTypeOf, viewTypes } from './views.ts';

type Kind = QZ_3DModelViewer_ID & Generated;

/** The first one decides, and all take the opposite. */
const flag = (panel: Settings<Kind>, name: 'wireframe' | 'interactionPrompt'): Property<boolean> => ({
  value: panel.components[0]?.[name],
  write: (isOn) => panel.edit((viewer) => Object.assign(viewer, { [name]: isOn })),
});

export class QZ_3DModelViewer_IDQuickSettings extends PlayerToolbar<Kind> {
  override controls(): unknown[] {
    const [first] = this.components;
    if (!first) return [];
    // Undefined until the model has been opened on the board. Until then the camera button does
    // nothing and the animation button is left out.
    const { view } = first;
    // Playing is a state of the running view and not a stored setting, so it is switched there
    // without `edit`. The value passed to `write` is not used.
    const animation = { value: view?.isPlaying, write: () => view?.toggleAnimation() };
    return [
      ...super.controls(),
      menuTool('View', 'eye', choiceItems(viewOf(this), viewTypes)),
      toggleButton('Wireframe', flag(this, 'wireframe'), 'grid-dots'),
      toggleButton('Hint to drag', flag(this, 'interactionPrompt'), 'hand-move'),
      toolButton('Reset camera', 'refresh', () => view?.resetCamera()),
      view !== undefined &&
        view.animations.length > 0 &&
        toggleButton(animation.value ? 'Pause Animation' : 'Play Animation', animation, animation.value ? 'player-pause' : 'player-play'),
      offersAI() && toolButton('Make one of a picture', 'photo', () => this.askForPicture(first)),
    ];
  }

  private async askForPicture(viewer: Kind): Promise<void> {
    if (!requireAI(false)) return;
    const images = await this.editor.use('imageController');
    await images?.selectFileCallBack(viewer, 'image', (picture) => this.imageTo3DCallback(viewer, picture));
  }

  private async imageTo3DCallback(viewer: Kind, { imageURL }: { readonly imageURL: string }): Promise<void> {
    // Looks for '.svg' anywhere in the address, so 'a.svg?x=1' is refused too.
    if (imageURL.includes('.svg')) return void (await alert('SVG images are not supported'));
    const ask = (signal: AbortSignal) => aiSource()?.generateAIComp({ prompt: '', imageUrl: imageURL }, viewer.eid, viewer.NAME, signal);
    // The `async` function hands `wait` a promise even when there is no AI source and `ask`
    // returns undefined.
    await this.wait(viewer, async (signal) => ask(signal)).catch(tellProblem);
  }
}

/** The view of the first selected model alone. */
const viewOf = ({ components: [first] }: Settings<Kind>): Property<ViewType> => ({
  value: viewTypeOf(first?.viewType ?? ''),
  // `panel.edit` would change the other selected models too, so the change is made with a list of
  // just this one.
  write: (viewType) => first && QZ_ChangeManager.edit([first], () => Object.assign(first, { viewType })),
});

/**
 * With several models selected the parent adds no buttons for file and caption, but these rows
 * remain.
 */
export class QZ_3DModelViewer_IDSettings extends PlayerPanel<Kind> {
  override controls(): unknown[] {
    return [
      ...super.controls(),
      dropDown('View', viewOf(this), viewTypes, { width: 'wide' }),
      switchBox('Wireframe', flag(this, 'wireframe'), { width: 'wide' }),
      switchBox('Hint to drag', flag(this, 'interactionPrompt'), { width: 'wide' }),
    ];
  }
}
