/** The kinds of widgets, in the order in which they are offered. Each has a file of its name in `widgets/`. */
export const CATEGORIES = [
  { id: 'layout', label: 'Layout', icon: 'layout-grid' },
  { id: 'text', label: 'Text', icon: 'typography' },
  { id: 'content', label: 'Content', icon: 'photo' },
  { id: 'controls', label: 'Controls', icon: 'toggle-right' },
  { id: 'choices', label: 'Choices', icon: 'chevron-down' },
  { id: 'navigation', label: 'Navigation', icon: 'compass' },
  { id: 'blocks', label: 'Blocks', icon: 'box' },
  { id: 'data', label: 'Data', icon: 'chart-bar' },
  { id: 'shapes', label: 'Shapes', icon: 'circle' },
  { id: 'mobile', label: 'Mobile', icon: 'device-mobile' },
  { id: 'ios', label: 'iOS', icon: 'apple' },
  { id: 'android', label: 'Android', icon: 'robot' },
] as const;

export type CategoryId = (typeof CATEGORIES)[number]['id'];
