import { type ComponentProps, type CSSProperties, useEffect, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { classNames } from '../class-names';
import { Icon } from '../icon/Icon';
import { ClassroomRoot } from '../root';
import { OrvanaCSSBasement } from '../styles/OrvanaCSSBasement';

/** Milliseconds that a toast stays at least: long enough to read a line of text. */
const LIFETIME = 2500;

type ToastType = 'success' | 'error' | 'warning';

export interface ToastProps extends ComponentProps<'div'> {
  type?: ToastType;
  /** Milliseconds, for a text that takes longer to read than usual. */
  lifetime?: number;
  /** Called when its time is up. */
  closeToast?: () => void;
  /** The time stands still while the pointer is over it. */
  canStop?: boolean;
}

export function Toast({
  type = 'success',
  lifetime = 0,
  closeToast,
  canStop = false,
  className,
  children,
  ...rest
}: ToastProps) {
  const [isHeld, setHeld] = useState(false);
  const close = useRef(closeToast);
  useEffect(() => {
    if (isHeld) return;
    const timer = setTimeout(() => close.current?.(), Math.max(lifetime, LIFETIME));
    return () => clearTimeout(timer);
  }, [isHeld, lifetime]);
  return (
    <div
      role={type === 'error' ? 'alert' : 'status'}
      onMouseEnter={() => setHeld(canStop)}
      onMouseLeave={() => setHeld(false)}
      {...rest}
      className={classNames('toast', `toast-${type}`, className)}
    >
      <Icon type={type === 'success' ? 'checked' : 'red-caution'} size={20} />
      <span className="toast-text">{children}</span>
    </div>
  );
}

interface NoticeOptions {
  type?: ToastType;
  text?: string;
  /** Seconds. */
  duration?: number;
  /** Where on the page it is fixed. */
  style?: CSSProperties;
}

/** Shows one toast on the page by itself, outside any classroom. */
Toast.show = ({
  type,
  text = 'toast text',
  duration = 1.5,
  style = { top: 0, right: 0 },
}: NoticeOptions = {}) => {
  const holder = document.createElement('div');
  document.body.append(holder);
  const root = createRoot(holder);
  root.render(
    <ClassroomRoot className="notice" style={style}>
      <OrvanaCSSBasement />
      <Toast type={type}>{text}</Toast>
    </ClassroomRoot>,
  );
  setTimeout(() => {
    root.unmount();
    holder.remove();
  }, duration * 1000);
};
