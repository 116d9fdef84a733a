import type { ComponentProps } from 'react';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';

const LABELS = {
  max: 'tool.fullScreen',
  min: 'tool.reduction',
  'zoom-out': 'tool.zoomOut',
  'zoom-in': 'tool.zoomIn',
  backward: 'tool.prev',
  forward: 'tool.next',
};

export type ZoomClick = keyof typeof LABELS;

export interface ZoomControllerProps extends Omit<ComponentProps<'div'>, 'children'> {
  /** Per cent. */
  zoomValue?: number;
  currentPage?: number;
  totalPage?: number;
  /** Offers full screen; otherwise the way out of it. */
  maximum?: boolean;
  /** Something lies over the board: full screen is all that is left to choose. */
  isCovered?: boolean;
  clickHandler?: (type: ZoomClick) => void;
}

/** The pill under the board: full screen, zoom and pages. */
export function ZoomController({
  zoomValue = 0,
  currentPage = 0,
  totalPage = 0,
  maximum = false,
  isCovered = false,
  clickHandler = console.log,
  className,
  ...rest
}: ZoomControllerProps) {
  const button = (type: ZoomClick) => (
    <IconButton
      icon={<Icon type={type} size={28} />}
      label={transI18n(LABELS[type])}
      placement="top"
      onClick={() => clickHandler(type)}
    />
  );
  return (
    <div {...rest} className={classNames('zoom-controller', className)} data-covers-board>
      {button(maximum ? 'max' : 'min')}
      {!isCovered && (
        <>
          {button('zoom-out')}
          <span className="zoom-value">{zoomValue}%</span>
          {button('zoom-in')}
          <span className="zoom-line" />
          {button('backward')}
          <span className="zoom-page">
            {currentPage}/{totalPage}
          </span>
          {button('forward')}
        </>
      )}
    </div>
  );
}
