/*
 * Runs the image code in a real browser, since it needs canvas, decoding and file inputs. Pictures
 * are drawn on the spot, and results are decoded again to measure their true size. The last test
 * joins the hook and the list in a small composer and follows files from upload to removal.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { MAX_IMAGE_EDGE } from '../../common/agent/model-images.ts';
import { mount } from '../kit/foundation/mount.ts';
import { notice } from '../workspace/notice.ts';
import { attachmentsToImageBlocks, shrinkAttachedImage } from './attached-images.ts';
import { ImageAttachments } from './image-attachments.tsx';
import { useImageAttachments } from './use-image-attachments.ts';

/**
 * Paints stripes 8 pixels wide, each 56 degrees further round the color wheel than the one before.
 */
async function picture(name: string, width: number, height: number): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const drawing = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (let x = 0; x < width; x += 8) {
    drawing.fillStyle = `hsl(${(x * 7) % 360} 60% 50%)`;
    drawing.fillRect(x, 0, 8, height);
  }
  return new File([await canvas.convertToBlob({ type: 'image/png' })], name, { type: 'image/png' });
}

const sizeOf = async (dataUrl: string) => {
  const { width, height } = await createImageBitmap(await (await fetch(dataUrl)).blob());
  return [width, height];
};

test('a large picture is scaled to fit, a small one stays as it is, and a drawing becomes a picture', async () => {
  // Twice the allowed width is halved, and the height goes with it, from 200 to 100.
  const large = await picture('wide.png', 2 * MAX_IMAGE_EDGE, 200);
  expect(await sizeOf(await shrinkAttachedImage(large))).toEqual([MAX_IMAGE_EDGE, 100]);
  expect(await shrinkAttachedImage(await picture('small.png', 40, 40))).toMatch(/^data:image\/png;base64,/);
  // The drawing has a `viewBox` but no width or height. Its 40 to 20 shape has to survive as 1024
  // to 512.
  const logo = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"><rect width="40" height="20"/></svg>';
  const drawn = await shrinkAttachedImage(new File([logo], 'logo.svg', { type: 'image/svg+xml' }));
  expect(drawn).toMatch(/^data:image\/webp;base64,/);
  expect(await sizeOf(drawn)).toEqual([1024, 512]);
});

test('a picture of too many pixels is scaled even when that makes its file larger', async () => {
  // Scaled with the width, a height of 1 would fall below one pixel, so it has to be held at 1.
  const line = await picture('line.png', 1600, 1);
  expect(await sizeOf(await shrinkAttachedImage(line))).toEqual([MAX_IMAGE_EDGE, 1]);
});

test('a data URL becomes an image for the model', () => {
  // The second URL names no media type, so PNG is expected, with the data taken from after the
  // comma.
  const images = ['data:image/jpeg;base64,AA==', 'data:,BB'].map((dataUrl) => ({ dataUrl }));
  expect(attachmentsToImageBlocks(images)).toEqual([
    { media_type: 'image/jpeg', data: 'AA==' },
    { media_type: 'image/png', data: 'BB' },
  ]);
});

function Composer() {
  const { images, handleFileInput, removeImage } = useImageAttachments();
  return (
    <>
      <input type="file" multiple aria-label="Add" onChange={handleFileInput} />
      <ImageAttachments images={images} onRemove={removeImage} />
    </>
  );
}

test('takes pictures only, the same one twice too, and gives them back one by one', async () => {
  mount(<Composer />);
  const input = page.getByLabelText('Add');
  const first = await picture('first.png', 8, 8);
  // Still named and typed as a PNG, but cut to 40 bytes, so only opening it shows the damage.
  const damaged = new File([(await first.arrayBuffer()).slice(0, 40)], 'half.png', { type: 'image/png' });
  // One upload mixes a wrong type, a damaged picture and a good one: the good one has to arrive
  // despite the others.
  await userEvent.upload(input, [new File(['%PDF'], 'notes.pdf', { type: 'application/pdf' }), damaged, first]);
  await expect.element(page.getByRole('img', { name: 'first.png' })).toBeVisible();
  // Providers would refuse the whole request for it.
  expect(notice.get().text).toBe(
    'notes.pdf can’t be used here. Save it as a JPEG or PNG picture and take that. half.png can’t be opened. Save the picture again, or take another.',
  );
  await userEvent.upload(input, [first]);
  // Files are added asynchronously, so the count is polled.
  await expect.poll(() => page.getByRole('img').elements().length).toBe(2);
  // Both copies have a button of the same name, hence `first()`.
  await userEvent.click(page.getByRole('button', { name: 'Remove first.png' }).first());
  expect(page.getByRole('img').elements()).toHaveLength(1);
});
