import { observer } from 'mobx-react-lite';
import { useBoardContext } from '../../../stores';
import { Colors, type ToolProps, transI18n } from '../../../ui-kit';

export const ColorsTool = observer(function ColorsTool({ hover }: ToolProps) {
  const { currentColor, currentStrokeWidth, changeStroke, changeHexColor } = useBoardContext();
  return (
    <Colors
      label={transI18n('scaffold.color')}
      hover={hover}
      colorSliderMin={1}
      colorSliderMax={31}
      colorSliderStep={0.3}
      colorSliderDefault={currentStrokeWidth}
      activeColor={currentColor}
      onSliderChange={changeStroke}
      // A colour is no tool: the one in hand stays in hand.
      onClick={changeHexColor}
    />
  );
});
