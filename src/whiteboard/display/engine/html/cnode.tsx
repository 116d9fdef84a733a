import type { CSSProperties, ReactNode } from 'react';
import type { NodeContext } from './node-context';

export interface CNodeProps {
  context: NodeContext;
  className?: string | undefined;
  style?: CSSProperties | undefined;
  /** Lies above its neighbours whatever their order: what somebody works in must not be covered. */
  fixedMode?: boolean;
  children?: ReactNode;
}

const ON_TOP: CSSProperties = { zIndex: 2 ** 31 - 1 };

/** The element that a component renderer puts its content in. */
export function CNode({ context, className, style, fixedMode, children }: CNodeProps) {
  if (context.transform)
    return (
      <g data-component={context.id} transform={context.transform} className={className} style={style}>
        {children}
      </g>
    );
  return (
    <div
      data-component={context.id}
      className={className}
      style={{ ...context.style, ...(fixedMode ? ON_TOP : undefined), ...style }}
    >
      {children}
    </div>
  );
}
