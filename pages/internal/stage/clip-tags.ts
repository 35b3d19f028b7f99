/** The first letters of a copy, by the kind of component whose drawing it was made in. */
export const clipTags = {
  QZ_Wireframe_ID: 'quazel-wireframe:',
  QZ_Design_ID: 'quazel-design:',
  QZ_FloorPlan_ID: 'quazel-floor-plan:',
} as const;
