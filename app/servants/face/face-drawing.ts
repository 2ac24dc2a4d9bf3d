// Servants without a photo are known by their outline and named by the first letter of their name, which stands
// where eyes and mouth would be. All drawings share a grid of 40 by 40 and are cut off by the window.

/** What grows on a head: `line` is filled like the head, `bare` only a stroke, `solid` is ink. */
interface Crown {
  readonly line?: string;
  readonly bare?: string;
  readonly solid?: string;
}

interface Head {
  readonly line: string;
  /** How far down the crown sits on it. */
  readonly lift: number;
  /** Cheeks beside the letter, where there is room for them. */
  readonly blush?: string;
}

// A seed means a place in these lists: any change of their order changes every servant's face.
const crowns: readonly Crown[] = [
  // cat
  {
    line: 'M8.5 27C7.2 20 7.5 14 9.2 10.3c3.8 1.5 7 4.5 8.8 8.7M31.5 27c1.3-7 1-13-.7-16.7-3.8 1.5-7 4.5-8.8 8.7',
  },
  // rabbit
  {
    line: 'M14.5 22C10 16 9 7.5 11.5 5.2c2.8-2.4 6.3 4.8 6.5 14.8M22.5 20c-.3-7 1-12.2 4.3-13.3 3.2-1 6.4 2 5.4 3.8-1 1.7-3.4.6-4.4 2.5-1 2-.8 5-1.8 9',
  },
  // sprout
  {
    bare: 'M20 21c.2-3.5.1-6-.6-8.5',
    solid:
      'M19.5 13.2C17.5 8.2 13 6.8 8.8 8.2c1.7 4.5 6.2 6.6 10.7 5zM20 11.5c.4-4.6 4-7.2 8.4-6.9.1 4.5-3.6 7.7-8.4 6.9z',
  },
  // horns
  {
    bare: 'M12.5 23C7.5 20.5 5.5 13.5 9 9.8c2.6-2.7 6.6-.9 6 2.2-.4 2-2.6 2-3 .6M27.5 23c5-2.5 7-9.5 3.5-13.2-2.6-2.7-6.6-.9-6 2.2.4 2 2.6 2 3 .6',
  },
  // flame
  {
    solid:
      'M20.8 3.6c-.4 3.6 4.9 6.2 4.9 11 0 3.3-2.4 5.4-5.7 5.4s-5.7-2.2-5.7-5.3c0-2.3 1.1-3.9 2.6-5.2 0 1.5.5 2.5 1.5 3.1-.5-3.6.2-6.8 2.4-9z',
  },
  // star
  {
    bare: 'M20 21c.6-3.6 1.6-5.4 3.4-7',
    solid: 'M26 4.8c.6 4.1 1.9 5.4 6 6-4.1.6-5.4 1.9-6 6-.6-4.1-1.9-5.4-6-6 4.1-.6 5.4-1.9 6-6z',
  },
  // owl
  {
    line: 'M7.6 28C6.6 21 7 15.5 6.4 11.8 10.5 14.8 14 16.5 20 16.5s9.5-1.7 13.6-4.7C33 15.5 33.4 21 32.4 28',
  },
  // bear
  { line: 'M8.6 24a5 5 0 1 1 8.2-5.6M31.4 24a5 5 0 1 0-8.2-5.6' },
  // moon
  { solid: 'M15.2 6.6c-.2 5.3 3 8.7 8.8 8-2.2 2.6-6.7 2.9-9.5.3-2.6-2.4-2.5-6.3.7-8.3z' },
  // hat
  {
    solid:
      'M8 19.2c3-1.8 4.6-4.5 6-8.5 1.5-3.8 4.5-6.4 9.5-7.4 1.6-.3 2 1.3.8 2-1.7 1-1.9 2.4-1.1 3.9 1.7 4.5 4.3 7.7 8.8 9.7-7.5 2.2-17 2.2-24 .3z',
  },
  // antlers
  {
    bare: 'M15.5 21c-.6-4.5-3.3-6.5-5-10.5M13 14.8c-2.5.2-4.3-.7-5.5-2.6M24.5 21c.6-4.5 3.3-6.5 5-10.5M27 14.8c2.5.2 4.3-.7 5.5-2.6',
  },
  // curls
  {
    line: 'M8.5 27c-4-2.5-3-8 1.3-8.3-1-4.7 3-6.7 6-4.9 1.6-3.7 6.8-3.7 8.4 0 3-1.8 7 .2 6 4.9 4.3.3 5.3 5.8 1.3 8.3',
  },
];

const heads: readonly Head[] = [
  // a hill
  {
    line: 'M5.5 44C5 28 10.5 18.5 20 18.5S35 28 34.5 44',
    lift: 0,
    blush: 'M8.4 35.6l.8-1.2M10.2 35.6l.8-1.2M29 35.6l.8-1.2M30.8 35.6l.8-1.2',
  },
  // a tall stone
  { line: 'M7.5 44C6.5 27 11 17 20 17s13.5 10 12.5 27', lift: -1.5 },
  // a broad bean
  {
    line: 'M3.5 44C2.5 30 8 20 20 20s17.5 10 16.5 24',
    lift: 1.5,
    blush: 'M7.4 35.6l.8-1.2M9.2 35.6l.8-1.2M30 35.6l.8-1.2M31.8 35.6l.8-1.2',
  },
  // a loaf
  {
    line: 'M6 44c-1.5-11-.5-18 2.5-21.5C11 19.5 15 19 20 19s9 .5 11.5 3.5C34.5 26 35.5 33 34 44',
    lift: 0.5,
    blush: 'M8.4 35.6l.8-1.2M10.2 35.6l.8-1.2M29 35.6l.8-1.2M30.8 35.6l.8-1.2',
  },
];

/** What a servant with this seed looks like. Every combination occurs. */
export function faceOf(seed: number): { readonly crown: Crown; readonly head: Head } {
  const digits = seed >>> 0;
  const crown = crowns[digits % crowns.length] ?? {};
  const head = heads[Math.floor(digits / crowns.length) % heads.length] ?? { line: '', lift: 0 };
  return { crown, head };
}
