/** For tests: a picture of one pixel, since a file that can't be decoded isn't attached. */
export async function pictureFile(name: string): Promise<File> {
  const canvas = new OffscreenCanvas(1, 1);
  canvas.getContext('2d');
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
}
