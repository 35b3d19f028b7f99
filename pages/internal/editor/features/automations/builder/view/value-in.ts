/** The value of the field that an event comes from. */
export const valueIn = ({ currentTarget }: Event): string => (currentTarget as HTMLInputElement).value;
