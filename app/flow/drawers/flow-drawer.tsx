import { useLayoutEffect, type ReactNode } from 'react';

import { Glyph, Icon } from '~/ui/icon';
import type { Drawing } from '~/ui/icon-drawings';
import { useKeptFocus } from '~/ui/kept-focus';
import { useReturnedFocus } from '~/ui/returned-focus';
import { useBackInMain } from '~/workspace/phone-panes';

import type { Band } from '../playing/band';
import { drawerGlyphs, type DrawerKey } from './drawer-pictures';
import { nowLines } from './setting-lines';
import { useSettings, type SettingsNow } from './setting-kinds';

import './flow-drawer.css';

/** What a drawer of the rail gets. */
export interface DrawerProps {
  readonly band: Band;
  readonly onClose: () => void;
}

interface FlowDrawerProps {
  /** Which drawer it is: opened again, it is scrolled as it was left. */
  readonly id?: DrawerKey;
  readonly drawing: Drawing;
  readonly title: string;
  readonly help?: string;
  /** Small words and buttons beside the title. */
  readonly beside?: ReactNode;
  readonly onClose: () => void;
  /** `DrawerSection`s. */
  readonly children: ReactNode;
  /** Stays in sight below them. */
  readonly footer?: ReactNode;
}

/** `useBackInMain` for Flow, which may stand beside a scroll: there the Escape key is the scroll's. */
export const useFlowBack = (handler: () => void, enabled?: boolean): void =>
  useBackInMain(handler, enabled, '.vk-flow');

/** How far each drawer was scrolled when it was closed. */
const leftAt = new Map<DrawerKey, number>();

/** Pulled out of the rail over the board. The focus goes in, and comes back. */
export function FlowDrawer(props: FlowDrawerProps) {
  const { id, drawing, title, help, beside, onClose, children, footer } = props;
  const drawer = useKeptFocus<HTMLDivElement>();
  useReturnedFocus(drawer);
  useFlowBack(onClose);
  useLayoutEffect(() => {
    const element = drawer.current;
    if (!element) return undefined;
    element.focus({ preventScroll: true });
    if (id) element.scrollTo(0, leftAt.get(id) ?? 0);
    return () => {
      if (id) leftAt.set(id, element.scrollTop);
    };
  }, [drawer, id]);
  return (
    <div ref={drawer} className="vk-drawer" role="dialog" aria-label={title} tabIndex={-1}>
      <header title={help}>
        <Glyph drawing={drawing} size={20} />
        <h2>{title}</h2>
        {beside}
        <button
          type="button"
          className="vk-button is-icon"
          aria-label="닫기"
          title="닫기 (Esc)"
          onClick={onClose}
        >
          <Icon id="x" />
        </button>
      </header>
      {children}
      {footer && <footer>{footer}</footer>}
    </div>
  );
}

interface SettingsDrawerProps extends DrawerProps, Omit<FlowDrawerProps, 'drawing' | 'beside'> {
  readonly id: DrawerKey;
}

/** A drawer with settings of the song. Its first line says how they are now. */
export const SettingsDrawer = ({ id, band, children, ...drawer }: SettingsDrawerProps) => (
  <FlowDrawer id={id} drawing={drawerGlyphs[id]} {...drawer}>
    <DrawerNow band={band} id={id} />
    {children}
  </FlowDrawer>
);

/** Always one line: what is below it must not move while somebody chooses there. */
function DrawerNow({ band, id }: Pick<SettingsDrawerProps, 'band' | 'id'>) {
  const now = useSettings(band, nowLines[id]);
  return (
    <p className="vk-drawer-now" title={now}>
      지금 <b>{now}</b>
    </p>
  );
}

interface ToldProps {
  readonly band: Band;
  readonly read: (now: SettingsNow) => string;
}

/** Words that follow the song. Only they are drawn anew when it changes. */
export const Told = ({ band, read }: ToldProps) => useSettings(band, read);

interface DrawerSectionProps {
  readonly title: string;
  /** What is chosen, or sounds now. */
  readonly value?: ReactNode;
  readonly children: ReactNode;
}

export const DrawerSection = ({ title, value, children }: DrawerSectionProps) => (
  <section>
    <header>
      <h3>{title}</h3>
      {value && <span>{value}</span>}
    </header>
    {children}
  </section>
);
