/**
 * Describes tours as plain data, which the tour controller reads but does not change. A tour holds
 * the text of its offer and an ordered list of steps; each step names its target by a CSS
 * selector, so markup and selectors have to change together. Steps are shown in array order, and
 * one whose selector matches nothing is skipped.
 */
export interface TourStep {
  /** A selector of what the step points at. */
  target: string;
  /** The side of the element on which the box of this step stands. */
  position: 'top' | 'right' | 'bottom' | 'left';
  /** A selector of what scrolls the target. */
  targetScrollDiv?: string;
  title: string;
  text: string;
}

export interface Tour {
  /**
   * Has to equal the key in tourData: a skipped tour is recorded under the key, a completed one
   * under this id.
   */
  id: string;
  modal: { title: string; description: string };
  steps: TourStep[];
}

/**
 * Looked up by key when a tour is asked for; a key that is not here opens nothing.
 */
export const tourData: Record<string, Tour> = {
  dashboard: {
    id: 'dashboard',
    modal: {
      title: 'Welcome to Quazel',
      description: 'Draw a screen with a button, and play it: it takes a minute. Or see where your work lives here.',
    },
    steps: [
      {
        target: 'main .qz-btn.is-main',
        position: 'bottom',
        targetScrollDiv: 'main',
        title: 'Start something',
        text: 'A wireframe for screens, a board for ideas. Begin blank, from a template, or from a project file.',
      },
      {
        target: '.dashboard-gallery > header',
        position: 'top',
        targetScrollDiv: 'main',
        title: 'Templates',
        text: 'Each opens as a project of your own, ready to be changed.',
      },
      {
        target: '[aria-label="New space"]',
        position: 'right',
        title: 'Spaces',
        text: 'A space holds the projects of a team or a subject. Invite people to it, and they can open all of them.',
      },
      {
        target: '.dashboard-labels',
        position: 'right',
        targetScrollDiv: '.dashboard-spaces',
        title: 'Labels',
        text: 'Drag projects of any space onto a label to gather them. Only you see your labels.',
      },
      {
        target: '.qz-side-tools > .qz-field',
        position: 'right',
        title: 'Find anything',
        text: 'One search for all spaces and projects. Ctrl K takes you here.',
      },
      {
        target: '.qz-account',
        position: 'right',
        title: 'Alerts and account',
        text: 'The bell tells what others have shared and changed. Your settings and the dark theme are beside it.',
      },
    ],
  },
};
