import type { TypeModule } from '../../engine/type-module';
import { renderUseCaseDiagram } from './draw';
import type { UseCaseModel } from './model';
import { parseUseCase } from './parser';

export const typeModule: TypeModule<UseCaseModel> = {
  type: 'usecase',
  math: true,
  parse: (text, _config, title) => parseUseCase(text, title),
  render: renderUseCaseDiagram,
};
