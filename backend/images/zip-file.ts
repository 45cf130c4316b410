import { crc32 } from 'node:zlib';

export interface ZippedFile {
  name: string;
  bytes: Uint8Array;
}

/** A zip file of files that are compressed already: photos are stored as they are. */
export function zipFile(files: ZippedFile[]): Buffer<ArrayBuffer> {
  const parts: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let offset = 0;
  for (const { name, bytes } of files) {
    const encodedName = Buffer.from(name);
    const header = fileHeader(encodedName.length, bytes);
    parts.push(numbers([0x04034b50, 4]), header, encodedName, bytes);
    directory.push(
      numbers([0x02014b50, 4], [20, 2]),
      header,
      // No comment, first disk, no attributes, and where the file's own part starts.
      numbers([0, 2], [0, 2], [0, 2], [0, 4], [offset, 4]),
      encodedName,
    );
    offset += 4 + header.length + encodedName.length + bytes.length;
  }
  const size = directory.reduce((sum, part) => sum + part.length, 0);
  const end = numbers(
    [0x06054b50, 4],
    [0, 4],
    [files.length, 2],
    [files.length, 2],
    [size, 4],
    [offset, 4],
    [0, 2],
  );
  return Buffer.concat([...parts, ...directory, end]);
}

/** What a file's own part and its entry in the directory have in common. */
function fileHeader(nameLength: number, bytes: Uint8Array): Buffer {
  return numbers(
    [20, 2],
    // Names are in UTF-8.
    [0x0800, 2],
    // Stored, on 1 January 1980.
    [0, 2],
    [0, 2],
    [0x21, 2],
    [crc32(bytes), 4],
    [bytes.length, 4],
    [bytes.length, 4],
    [nameLength, 2],
    [0, 2],
  );
}

/** Numbers in as many bytes as each is given, the lowest byte first. */
function numbers(...fields: [value: number, bytes: number][]): Buffer {
  return Buffer.concat(
    fields.map(([value, bytes]) => {
      const field = Buffer.alloc(bytes);
      field.writeUIntLE(value, 0, bytes);
      return field;
    }),
  );
}
