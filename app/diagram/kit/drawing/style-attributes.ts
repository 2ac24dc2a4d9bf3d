/** Gives a rectangle the corner radius of the theme. */
export const roundedCornersStyle = ' style="rx:var(--_r)"';

/** The attributes with the corner radius of the theme; a radius that their style declares wins. */
export const withRoundedCorners = (attrs: string): string =>
  attrs.includes(' style="')
    ? attrs.replace(' style="', ' style="rx:var(--_r);')
    : attrs + roundedCornersStyle;

/** Whether a `style` attribute made by `compileStyles` sets a fill. */
export const declaresFill = (attrs: string): boolean => /[";]fill:/.test(attrs);

/** The author's class names, ready to follow other classes in an attribute: a blank before each. */
export function cssClassSuffix(classes: string): string {
  const names = classes.replace(/[^\w-]+/g, ' ').trim();
  return names && ` ${names}`;
}

/** The attributes that `compileStyles` gives texts, for one with a size of its own. */
export const withoutFontSize = (attrs: string): string =>
  attrs.replace(/(["; ])font-size:[^;"]*;/, '$1');
