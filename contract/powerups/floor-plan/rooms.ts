/** The kinds of room, as a menu lists them. `color` is their fill in the light theme. */
export const ROOM_TYPES = [
  { id: 'living', label: 'Living room', color: '#fdf0d5' },
  { id: 'kitchen', label: 'Kitchen', color: '#ffe3d3' },
  { id: 'dining', label: 'Dining room', color: '#fbe4e0' },
  { id: 'bedroom', label: 'Bedroom', color: '#e2e8fb' },
  { id: 'kids', label: 'Kids room', color: '#f0e4fa' },
  { id: 'bathroom', label: 'Bathroom', color: '#d9f0f5' },
  { id: 'hallway', label: 'Hallway', color: '#efeae3' },
  { id: 'office', label: 'Office', color: '#dff0e4' },
  { id: 'meeting', label: 'Meeting room', color: '#e3ecd3' },
  { id: 'storage', label: 'Storage', color: '#e9e5ef' },
  { id: 'laundry', label: 'Laundry', color: '#dceaf1' },
  { id: 'garage', label: 'Garage', color: '#e4e6ea' },
  { id: 'outdoor', label: 'Balcony or garden', color: '#d8efcf' },
  { id: 'other', label: 'Other', color: '#f3f4f6' },
] as const;

export type RoomType = (typeof ROOM_TYPES)[number];

/** The type of a room by its id. An unknown id gets the last type, which is for all others. */
export const roomType = (id: unknown): RoomType => ROOM_TYPES.find((type) => type.id === id) ?? (ROOM_TYPES.at(-1) as RoomType);
