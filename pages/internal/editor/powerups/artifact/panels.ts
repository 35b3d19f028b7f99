/*
 * Builds the menu of an artifact and offers it in two places, a settings panel and a toolbar. Both
 * take their items from one function, which looks at the first two selected components and answers
 * an empty list unless exactly one is selected. What the menu holds then depends on whether the
 * artifact has an application, what it was granted and whether the library can be used. The
 * toolbar also sends the AI requests, with a caption on the artifact while one runs.
 */
import type { MenuItem } from '#common/widgets/menu.ts';
import { QZ_ARTIFACT_GRANTS } from '#contract/powerups/artifact/grants.ts';
import { hasApplication } from '#contract/powerups/artifact/record.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { GeneratingRequest } from '../../components/base/GeneratingToolbar.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar, wideMenuButton } from '../base/PowerUpToolbar.ts';
import type { QZ_Artifact_ID } from './QZ_Artifact_ID.ts';

function menuOf(artifact: QZ_Artifact_ID): MenuItem[] {
  // The frame has an edge.
  const fit = () => void artifact.view.measure().then((height) => artifact.applyContentHeight(height && height + 2));
  // Each grant shows as a checked entry, and choosing it withdraws that grant.
  const grants = artifact.myGrants.map((name) => ({
    label: `May ${QZ_ARTIFACT_GRANTS[name]}`,
    checked: true,
    run: () => artifact.withdraw(name),
  }));
  return [
    { label: 'Fit height to content', icon: 'arrows-vertical', run: fit },
    {
      label: 'Original size',
      icon: 'aspect-ratio',
      disabled: artifact.artifactWidth === 0,
      run: () => void artifact.applyRecommendedSize(),
    },
    ...libraryItems(artifact),
    'line',
    ...(grants.length > 0 ? grants : [{ label: 'You have allowed it nothing on this board', disabled: true }]),
  ];
}

/** Boards have the library; a file of this machine has none. */
function libraryItems(artifact: QZ_Artifact_ID): MenuItem[] {
  const { editor } = artifact;
  // The separator belongs to this list, so an empty answer leaves no stray line in the menu.
  if (qz_main.FILEMODE || artifact.isReadonly || !editor.hasFeature('artifactLibrary')) return [];
  // Asked for when an entry is chosen, not when the menu is built. If nothing comes back, the
  // entry does nothing.
  const library = () => editor.use('artifactLibrary');
  return [
    'line',
    { label: 'Load one from the library…', icon: 'books', run: () => void library().then((found) => found?.pickFor(artifact)) },
    { label: 'Publish to the library…', icon: 'upload', run: () => void library().then((found) => found?.openPublish(artifact)) },
  ];
}

function menuFor(artifact: QZ_Artifact_ID | undefined, other: QZ_Artifact_ID | undefined): MenuItem[] {
  if (!artifact || other) return [];
  // Without an application there is nothing to fit or publish. Of separator, load and publish,
  // `slice(1, 2)` keeps just the load entry, so the order in `libraryItems` matters; an empty list
  // stays empty.
  return hasApplication(artifact.getDataObj()) ? menuOf(artifact) : libraryItems(artifact).slice(1, 2);
}

export class QZ_Artifact_IDSettings extends PowerUpPanel<QZ_Artifact_ID> {
  override controls() {
    const items = menuFor(this.components[0], this.components[1]);
    return [items.length > 0 && wideMenuButton('Artifact menu', items)];
  }
}

const examples = [
  'A lottery that draws who speaks next, with a wheel of all our names',
  'A vote with three answers and a bar for each',
  'A countdown for our break that all see at the same time',
  'Tic-tac-toe for two of us, while the others watch',
];

export class QZ_Artifact_IDQuickSettings extends PowerUpToolbar<QZ_Artifact_ID> {
  protected override readonly examples = examples;

  constructor(editor: EditorController) {
    super(editor);
    this.element.classList.add('artifact-toolbar');
  }

  override controls() {
    const items = menuFor(this.components[0], this.components[1]);
    return [items.length > 0 && menuTool('Artifact menu', 'apps', items)];
  }

  protected override async send(artifact: QZ_Artifact_ID, ...request: GeneratingRequest): Promise<unknown> {
    const [{ type }] = request;
    // A conversion goes out without a caption on the artifact.
    if (type === 'convertai') return super.send(artifact, ...request);
    const caption = type === 'createai' ? 'Making your artifact…' : 'Changing your artifact…';
    return artifact.whileGenerating(caption, () => super.send(artifact, ...request));
  }

  /** A new one is stored under the id of its tile. */
  protected override requestFields(prompt: string, isConversion: boolean): object {
    const { cid } = this.components[0] ?? {};
    // Spreading `false` adds nothing, so a conversion carries no `cid`.
    return { ...super.requestFields(prompt, isConversion), ...(!isConversion && { cid }) };
  }
}
