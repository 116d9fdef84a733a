import { observer } from 'mobx-react-lite';
import { useBoardContext } from '../../../stores';
import { type IconType, Pens, type ToolProps, transI18n } from '../../../ui-kit';

export const PensTool = observer(function PensTool({ hover }: ToolProps) {
  const { lineSelector, boardPenIsActive, setTool, updatePen } = useBoardContext();
  return (
    <Pens
      label={transI18n('scaffold.pencil')}
      hover={hover}
      // Every pen has an icon of its own name.
      activePen={lineSelector as IconType}
      isActive={boardPenIsActive}
      onClick={(pen) => {
        setTool(pen);
        updatePen(pen);
      }}
    />
  );
});
