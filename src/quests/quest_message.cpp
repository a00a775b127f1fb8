/*
 * Decides whether a message counts for a quest. A QuestMessageRule tests the type first and looks
 * at the parameters last; when they are required, one QuestMessageParameterRule judges each by its
 * position. The way back, GetMessageParameters, builds parameters from the values that the rules
 * hold.
 */
#include "quests/quest_message.h"

namespace Kelto::QuestSystem {

DESCRIBE(QuestMessageParameter) { FIELDS(type, valueType, intValue, stringValue, boolValue); }
DESCRIBE(QuestMessage) { FIELDS(type, intValue, stringValue, locationID, parameters); }
DESCRIBE(QuestMessageParameterRule) {
  FIELDS(_type, _ruleType, _valueType, _intComparisonType, _intValue, _stringValue, _boolValue);
}
DESCRIBE(QuestMessageRule) { FIELDS(_receivingType, _parametersType, _optionalParameters); }

bool QuestMessageParameterRule::CompareInt(int a, int b, QuestIntComparisonType comparisonType) {
  switch (comparisonType) {
    case QuestIntComparisonType::Equal: return a == b;
    case QuestIntComparisonType::Greater: return a > b;
    case QuestIntComparisonType::GreaterOrEqual: return a >= b;
    case QuestIntComparisonType::Less: return a < b;
    case QuestIntComparisonType::LessOrEqual: return a <= b;
  }
  return false;
}

// Excludes turns the comparison around: with Greater and 5, a 7 is refused and a 3 passes. Any
// asks for the parameter's type alone, so it is settled before the value types are compared.
bool QuestMessageParameterRule::Equals(const QuestMessageParameter& parameter) const {
  if (parameter.type != _type) return false;
  if (_ruleType == QuestMessageParameterRuleType::Any) return true;
  if (parameter.valueType != _valueType) return false;  // not even if the rule excludes the value
  bool fits = false;
  switch (_valueType) {
    case QuestMessageParameterValueType::Bool: fits = parameter.boolValue == _boolValue; break;
    case QuestMessageParameterValueType::String: fits = parameter.stringValue == _stringValue; break;
    case QuestMessageParameterValueType::Int:
      fits = CompareInt(parameter.intValue, _intValue, _intComparisonType);
      break;
  }
  return _ruleType == QuestMessageParameterRuleType::Has ? fits : !fits;
}

QuestMessageParameter QuestMessageParameterRule::GetMessageParameter() const {
  QuestMessageParameter parameter(_type, _intValue);
  parameter.stringValue = _stringValue;
  return parameter;
}

bool QuestMessageRule::IsMessageValid(const QuestMessage& message) const {
  if (message.type != _receivingType) return false;
  switch (_parametersType) {
    case QuestMessageRuleParametersType::Without: return message.parameters.empty();
    case QuestMessageRuleParametersType::Optional: return true;
    case QuestMessageRuleParametersType::Required: break;
    // A stored number outside the enum refuses the message.
    default: return false;
  }
  // Equal sizes keep the index below within both lists, and refuse a message with a parameter too
  // many or too few.
  if (message.parameters.size() != _optionalParameters.size()) return false;
  for (size_t i = 0; i < _optionalParameters.size(); ++i)
    if (!_optionalParameters[i].Equals(message.parameters[i])) return false;
  return true;
}

// Without and Optional give an empty list, which both accept.
std::vector<QuestMessageParameter> QuestMessageRule::GetMessageParameters() const {
  std::vector<QuestMessageParameter> parameters;
  if (_parametersType == QuestMessageRuleParametersType::Required)
    for (const QuestMessageParameterRule& rule : _optionalParameters) parameters.push_back(rule.GetMessageParameter());
  return parameters;
}

}  // namespace Kelto::QuestSystem
