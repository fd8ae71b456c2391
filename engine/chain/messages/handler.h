// Rows of the tables that map each message to the function that handles it, in editor and engine alike.
#pragma once

#include "engine/chain/command.h"

namespace tovex {
namespace detail {

template <typename Receiver, typename Message>
struct HandledBy {
    using ReceiverType = Receiver;
    using MessageType = std::remove_const_t<Message>;
};
template <typename Receiver, typename Message>
HandledBy<Receiver, Message> handledBy(void (*)(Receiver&, Message&));
template <typename Receiver, typename Message>
HandledBy<Receiver, Message> handledBy(void (*)(Receiver&, Message&, COMMAND_POST&));

template <auto function>
using Handled = decltype(handledBy(+function));

}  // namespace detail

/// The number of the message that a handler takes.
template <auto function>
inline constexpr int codeHandledBy = detail::Handled<function>::MessageType::code;

/// Calls a handler with the message itself. Handlers look like
///     void showTheme(Receiver& receiver, const report::ThemeChanged& changed);
/// and take the record as their third argument if they want its text or payload.
template <auto function>
void handle(typename detail::Handled<function>::ReceiverType& receiver, COMMAND_POST& record) {
    static_assert(isCommandCode(codeHandledBy<function>), "it would never arrive: see lastCommandCode");
    auto* const message = record.as<typename detail::Handled<function>::MessageType>();
    if (message == nullptr) return;
    if constexpr (requires { function(receiver, *message, record); })
        function(receiver, *message, record);
    else
        function(receiver, *message);
}

}  // namespace tovex
