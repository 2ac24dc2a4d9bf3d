/** The sides of a box, clockwise. */
export const sides = ['top', 'right', 'bottom', 'left'] as const;
export type Side = (typeof sides)[number];

const opposites = { top: 'bottom', right: 'left', bottom: 'top', left: 'right' } as const;
export const oppositeSide = (side: Side): Side => opposites[side];

/** Whether it is the left or the right side. */
export const isUpright = (side: Side): boolean => side === 'left' || side === 'right';

/** The coordinate that runs along a side, and the one that leads away from it. */
export const alongSide = (side: Side): 'x' | 'y' => (isUpright(side) ? 'y' : 'x');
export const acrossSide = (side: Side): 'x' | 'y' => (isUpright(side) ? 'x' : 'y');

/** The way out of the box: 1 where it leads right or down. */
export const outwardOf = (side: Side): 1 | -1 => (side === 'right' || side === 'bottom' ? 1 : -1);
