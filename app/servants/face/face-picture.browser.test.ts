import { expect, test } from 'vitest';

import { cropSquareWebp, storeFacePicture } from './face-picture';

/** A red picture with a blue square in its middle, as high as the picture. */
function drawPicture(width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('no canvas');
  pen.fillStyle = 'red';
  pen.fillRect(0, 0, width, height);
  pen.fillStyle = 'blue';
  pen.fillRect((width - height) / 2, 0, height, height);
  return canvas.convertToBlob();
}

test.each([
  [1000, 600, 512],
  [300, 200, 200],
])('of a picture of %i × %i the middle is kept, %i wide', async (width, height, side) => {
  const bytes = await cropSquareWebp(await drawPicture(width, height));
  const image = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
  expect([image.width, image.height]).toEqual([side, side]);
  const pen = new OffscreenCanvas(side, side).getContext('2d');
  pen?.drawImage(image, 0, 0);
  for (const x of [4, side - 5]) {
    const [red = 255, , blue = 0] = pen?.getImageData(x, side / 2, 1, 1).data ?? [];
    expect([red < 40, blue > 200]).toEqual([true, true]);
  }
});

test('only pictures become faces', async () => {
  const text = new Blob(['문장'], { type: 'text/plain' });
  await expect(storeFacePicture({ id: 'ari' }, text)).rejects.toThrow('그림 파일을 골라 주세요.');
  const broken = new Blob(['문장'], { type: 'image/png' });
  await expect(cropSquareWebp(broken)).rejects.toThrow('그림을 바꾸지 못했어요.');
});
