/*
 * Supplies the wording and styles of the render dialog, and the list of views it can offer. The
 * texts are fixed except `missing`, which depends on the plan: without a plan or without rooms
 * there is nothing to render, while a plan that has rooms must have failed to draw.
 */
import type { FloorPlan } from '#contract/powerups/floor-plan.ts';
import type { RenderCopy, RenderView } from '../../components/base/rendering.ts';

const copy: RenderCopy = {
  source: 'What the AI sees',
  wait: 'Drawing the plan…',
  busy: 'Rendering your plan…',
  pill: 'Render',
  hint: 'Walls and furniture stay where they are.',
  placeholder: 'Materials, colors, light, or what the rooms are for (optional)',
  warn: 'The AI could not look at your plan, so the picture may differ from it.',
  longest: 600,
  early: 'The plan picture is not ready yet.',
  failed: 'The render could not be generated. Please try again.',
  unloaded: 'The render was generated but could not be loaded.',
  styles: [
    { id: 'interior', title: 'Photographic', desc: 'Real light and materials' },
    { id: 'nordic', title: 'Nordic', desc: 'Light wood, white walls' },
    { id: 'industrial', title: 'Industrial', desc: 'Brick, steel, dark leather' },
    { id: 'classic', title: 'Classic', desc: 'Panels, warm wood, brass' },
    { id: 'model', title: 'Model', desc: 'A small model without a roof' },
    { id: 'watercolor', title: 'Watercolor', desc: 'As an architect paints it' },
  ],
};

/** The texts of the render dialog for a plan. */
export const renderCopyOf = (plan: FloorPlan | undefined): RenderCopy => ({
  ...copy,
  missing: plan?.rooms.length ? 'Could not draw the plan' : 'Nothing to render yet',
});

/**
 * Gives one view per room, and an empty list without a plan. An empty label falls through as well:
 * a room "r3" with no label and the type "kitchen" is titled "kitchen".
 */
export const viewsOf = (plan: FloorPlan | undefined): RenderView[] =>
  plan?.rooms.map(({ id, label, type }) => ({ id, title: label || type || id })) ?? [];
