import type { Box } from '#common/utils/geometry.ts';
import { membersOf, shownBox } from '../../components/base/link-sources.ts';
import { outerBox } from '../../model/box-around.ts';
import type { Effect } from '../../model/interactions.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component, Viewed } from '../../model/QZ_Component.ts';
import { playEffects } from './effects.ts';

/**
 * The state of a played prototype. It lies beside the stored values, so nothing of it is saved, sent or undone, and `reset` takes it all
 * back.
 */
export class PreviewStage {
  private readonly touched = new Set<QZ_Component>();
  private readonly running = new Map<QZ_Component, { readonly shows: boolean; readonly animations: Animation[] }>();

  set(component: QZ_Component, viewed: Viewed): void {
    this.touched.add(component);
    component.viewed = { ...component.viewed, ...viewed };
    component.render();
  }

  reset(): void {
    for (const component of this.touched) {
      this.stop(component);
      component.viewed = null;
      component.render();
    }
    this.touched.clear();
  }

  /** A component that is named itself shows though it is hidden; as the member of a group it then stays hidden. */
  showHide(target: Owner, how: 'show' | 'hide' | 'toggle', effects: readonly Effect[] = []): void {
    const whole = outerBox(target);
    for (const component of membersOf(target)) {
      const isShown = this.running.get(component)?.shows ?? component.isShown;
      const shows = how === 'toggle' ? !isShown : how === 'show';
      if (shows !== isShown && !(shows && isGroup(target) && component.HIDE)) this.change(component, shows, effects, whole);
    }
  }

  /** The replacement shows with its corner where the target had its own. */
  replace(target: Owner, replacement: Owner, effects: readonly Effect[]): void {
    const [to, from] = [shownBox(target), outerBox(replacement)];
    this.showHide(target, 'hide', effects);
    for (const component of membersOf(replacement)) this.set(component, { offset: { x: to.x - from.x, y: to.y - from.y } });
    this.showHide(replacement, 'show', effects);
  }

  private change(component: QZ_Component, shows: boolean, effects: readonly Effect[], whole: Box): void {
    const { x, y, width, height, element } = component;
    const toMiddle = { x: whole.x + whole.width / 2 - x - width / 2, y: whole.y + whole.height / 2 - y - height / 2 };
    const finish = () => {
      this.set(component, { isShown: shows });
      component.renderNow();
    };
    this.stop(component);
    this.touched.add(component);
    const animations = playEffects(element, effects, shows, toMiddle);
    if (shows || animations.length === 0) finish();
    if (animations.length === 0) return;
    const run = { shows, animations };
    this.running.set(component, run);
    // A later action on the component cancels these animations, and then its end counts, not this one.
    void Promise.allSettled(animations.map(({ finished }) => finished)).then(() => {
      if (this.running.get(component) !== run) return;
      finish();
      this.stop(component);
    });
  }

  private stop(component: QZ_Component): void {
    for (const animation of this.running.get(component)?.animations ?? []) animation.cancel();
    this.running.delete(component);
  }
}
