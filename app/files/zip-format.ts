/** What marks the parts of a zip archive. */
export const zipSignatures = {
  file: 0x04034b50,
  directoryEntry: 0x02014b50,
  end: 0x06054b50,
  largeEnd: 0x06064b50,
  largeEndLocator: 0x07064b50,
};

export const method = { stored: 0, deflated: 8 };

/** A number that needs more than 32 bits is written as this, and its value follows in a "large" record. */
export const zip64Marker = 0xffff_ffff;
export const tooMany = 0xffff;

/** The id of the record that holds the large numbers of an entry. */
export const largeNumbers = 1;
