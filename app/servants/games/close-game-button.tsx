import { ArmedButton } from '~/ui/armed-button';

interface CloseGameButtonProps {
  /** The game isn't over: it would be lost. */
  readonly isRunning: boolean;
  readonly onClose: () => void;
}

/** Takes a game away. It can't be brought back. */
export const CloseGameButton = ({ isRunning, onClose }: CloseGameButtonProps) => (
  <ArmedButton
    icon="x"
    size={14}
    label="판 닫기"
    question="닫기?"
    asks={isRunning}
    onConfirm={onClose}
  />
);
