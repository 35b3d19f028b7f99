/** "custom" starts with the size of the second. */
export const pagePresetArray = [
  { value: 'sizeless', text: 'Grows with its content', width: 0, height: 0 },
  { value: 'laptop', text: 'Desktop', width: 1280, height: 800 },
  { value: 'desktop', text: 'Large desktop', width: 1440, height: 900 },
  { value: 'fullhd', text: 'Full HD', width: 1920, height: 1080 },
  { value: 'tablet', text: 'Tablet', width: 834, height: 1112 },
  { value: 'phone', text: 'Phone', width: 390, height: 844 },
  { value: 'smallphone', text: 'Small phone', width: 360, height: 640 },
  { value: 'a4', text: 'A4', width: 794, height: 1123 },
  { value: 'letter', text: 'Letter', width: 816, height: 1056 },
  { value: 'custom', text: 'Custom', width: 0, height: 0 },
] as const;
