/** Hands on each block of a node's sound. The browser runs the tap only while it leads to the speakers. */
export class FrameTap {
  private readonly node: ScriptProcessorNode;

  constructor(
    private readonly source: AudioNode,
    blockSize: number,
    onBlock: (block: AudioBuffer) => void,
  ) {
    this.node = source.context.createScriptProcessor(blockSize);
    this.node.onaudioprocess = ({ inputBuffer, outputBuffer }) => {
      for (let channel = 0; channel < outputBuffer.numberOfChannels; channel++)
        outputBuffer.getChannelData(channel).fill(0);
      onBlock(inputBuffer);
    };
    source.connect(this.node);
    this.node.connect(source.context.destination);
  }

  stop(): void {
    this.node.onaudioprocess = null;
    this.node.disconnect();
    try {
      this.source.disconnect(this.node);
    } catch {
      // The source was muted or destroyed meanwhile.
    }
  }
}
