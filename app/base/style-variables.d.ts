import 'react';

declare module 'react' {
  /** Screens hand measures to their style sheets as variables: `style={{ '--depth': 2 }}`. */
  interface CSSProperties {
    [variable: `--${string}`]: string | number | undefined;
  }
}
