/*
 * Lists windows as buttons with a picture and a title, and reports the id of the one that is
 * pressed. It keeps no state: the owner passes the pick back as currentActiveId, which decides the
 * mark on the button. The list is held to scrollHeight, and the other div attributes go to the
 * outer element.
 */
import type { ComponentProps } from 'react';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';

export interface WindowItem {
  /**
   * Serves as React key and as the value reported, so it must be unique in the list.
   */
  id: string;
  title: string;
  /** A PNG picture in Base64. */
  image?: string;
}

export interface ScreenShareProps extends Omit<ComponentProps<'div'>, 'children'> {
  screenShareTitle?: string;
  /** Most pixels of height of the list. */
  scrollHeight?: number;
  windowItems?: WindowItem[];
  /**
   * Left out, or naming no window in the list, it leaves all buttons unmarked.
   */
  currentActiveId?: string;
  /**
   * Is also called for the window that is already active.
   */
  onActiveItem: (id: string) => void;
  /** Goes to the heading. */
  className?: string;
}

/** The open windows, from which one is picked to be shared. */
export function ScreenShare({
  screenShareTitle,
  scrollHeight = 250,
  windowItems = [],
  currentActiveId,
  onActiveItem,
  className,
  ...rest
}: ScreenShareProps) {
  return (
    <div {...rest} className="screen-share">
      <h3 className={classNames('screen-share-title', className)}>{screenShareTitle}</h3>
      <div className="screen-share-list" style={{ maxHeight: scrollHeight }}>
        {windowItems.map(({ id, title, image }) => {
          const isActive = id === currentActiveId;
          // Without a picture the frame stays and only the img is left out, so no broken image is
          // shown.
          return (
            <button
              key={id}
              type="button"
              aria-pressed={isActive}
              className={classNames('window-item', isActive && 'active')}
              onClick={() => onActiveItem(id)}
            >
              <span className="window-image">
                {image && <img src={`data:image/png;base64,${image}`} alt="" />}
              </span>
              <span className="window-title" title={title}>
                {isActive && <Icon type="checked" size={16} />}
                <span>{title}</span>
              </span>
            </button>
          );
        })}
      </div>
    </div>
  );
}
