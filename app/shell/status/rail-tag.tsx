import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react';

import type { UiIconId } from '~/ui/icon';
import { Popover } from '~/ui/popover';

import './rail-tag.css';

interface RailTagProps {
  /** Three capitals. */
  readonly tag: string;
  readonly label: string;
  readonly icon: UiIconId;
  /** Heads the popover. */
  readonly title: string;
  /** How far the line below the tag is filled, in percent. */
  readonly meter?: number;
  readonly className?: string;
  /** The wheel was turned over the tag: away from the user is up. */
  readonly onWheel?: (up: boolean) => void;
  readonly children: ReactNode;
}

/** A short word at the foot of the rail that opens a small popover. */
export function RailTag(props: RailTagProps) {
  const { tag, label, icon, title, meter = 0, className = '', onWheel, children } = props;
  const button = useRef<HTMLButtonElement>(null);
  const [openAt, setOpenAt] = useState<Element | null>(null);
  useWheel(button, onWheel);
  return (
    <>
      <button
        ref={button}
        type="button"
        className={`vk-rail-tag ${className}`}
        data-tag={tag}
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={openAt !== null}
        title={label}
        onClick={() => setOpenAt(button.current)}
      >
        <i style={{ '--at': `${meter}%` }} />
      </button>
      {openAt && (
        <Popover label={title} icon={icon} at={openAt} side="right" onClose={() => setOpenAt(null)}>
          {children}
        </Popover>
      )}
    </>
  );
}

function useWheel(
  button: { readonly current: HTMLElement | null },
  onWheel: RailTagProps['onWheel'],
): void {
  const turn = useEffectEvent((event: WheelEvent) => {
    if (!onWheel || event.deltaY === 0) return;
    event.preventDefault();
    onWheel(event.deltaY < 0);
  });
  useEffect(() => {
    const element = button.current;
    const onTurn = (event: WheelEvent) => turn(event);
    // The framework's own listener could not keep the page from scrolling.
    element?.addEventListener('wheel', onTurn, { passive: false });
    return () => element?.removeEventListener('wheel', onTurn);
  }, [button]);
}
